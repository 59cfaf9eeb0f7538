// What kit carts find ready in their script: bodies that move, touch and steer, menus, tunes, checkpoints and small
// models. It stands behind the cart's own text and counts toward the limit on a script's size, so it stays short.
//
// Bodies are tables with x, y, vx, vy, r, kind, angle and alive; lists are arrays. The reader sets kit_world.
#pragma once

#include <string_view>

namespace cart {

inline constexpr std::string_view SCRIPT_PRELUDE = R"lua(
function clamp(v,lo,hi) return math.min(hi,math.max(lo,v)) end
function lerp(a,b,t) return a+(b-a)*t end
function sign(v)
 if v>0 then return 1 end
 if v<0 then return -1 end
 return 0
end
function body_new(list,x,y,r,kind)
 local b={x=x,y=y,vx=0,vy=0,r=r,kind=kind,angle=0,alive=true}
 list[#list+1]=b
 return b
end
function prune(list)
 for i=#list,1,-1 do if list[i].alive==false then table.remove(list,i) end end
end
function attach(child,parent,x,y,turn)
 local p=rotate(x,y,parent.angle)
 child.x=parent.x+p[1] child.y=parent.y+p[2]
 child.angle=parent.angle+turn
end
function advance_body(a,fx,fy,drag,dt)
 local k=1/(1+math.max(0,drag)*dt)
 a.vx=(a.vx+fx*dt)*k a.vy=(a.vy+fy*dt)*k
 a.x=a.x+a.vx*dt a.y=a.y+a.vy*dt
end
function joint(a,b,span,strength)
 local dx,dy=b.x-a.x,b.y-a.y
 local d=math.sqrt(dx*dx+dy*dy)
 if d==0 then return end
 local f,w=(d-span)*strength/d,0.5
 if a.fixed then w=0 elseif b.fixed then w=1 end
 if not a.fixed then a.x=a.x+dx*f*w a.y=a.y+dy*f*w end
 if not b.fixed then b.x=b.x-dx*f*(1-w) b.y=b.y-dy*f*(1-w) end
end
function ray(list,x,y,tx,ty,r,ignore)
 local n,best=0,1
 for i=1,#list do
  local b=list[i]
  if b.alive and i~=ignore then
   local t=sweep(x,y,tx,ty,b.x,b.y,r+b.r)
   if t and t>=0 and t<=best then n=i best=t end
  end
 end
 return {index=n,t=best,x=lerp(x,tx,best),y=lerp(y,ty,best)}
end
function contacts(list,callback)
 for i=1,#list do for j=i+1,#list do
  local a,b=list[i],list[j]
  if a.alive and b.alive and (a.x-b.x)^2+(a.y-b.y)^2<=(a.r+b.r)^2 then callback(a,b) end
 end end
end
function nearest(list,x,y,kind,r)
 local n,best=0,r*r
 for i=1,#list do
  local b=list[i]
  if b.alive and (kind==nil or b.kind==kind) then
   local d=(b.x-x)^2+(b.y-y)^2
   if d<=best then n=i best=d end
  end
 end
 return n
end
function follow_cam(c,x,y,k,dt)
 local p,q=spring(c.x,c.vx,x,k,dt),spring(c.y,c.vy,y,k,dt)
 c.x=p[1] c.vx=p[2] c.y=q[1] c.vy=q[2]
end
function pose_at(keys,t)
 for i=2,#keys do
  local a,b=keys[i-1],keys[i]
  if t<=b[1] then
   local u=math.max(0,(t-a[1])/math.max(0.00001,b[1]-a[1]))
   return a[2]+(b[2]-a[2])*u*u*(3-2*u)
  end
 end
 return keys[#keys][2]
end
function choice(labels,i,x,y,w)
 if btnp("up") then i=i-1 end
 if btnp("down") then i=i+1 end
 if i<1 then i=#labels elseif i>#labels then i=1 end
 for j=1,#labels do
  local top,c=y+15*(j-1),"182137"
  if j==i then c="94502E" end
  ui_rect(x,top,w,14,c)
  ui_text(x+4,top+3,labels[j],"FFF1C9")
 end
 return i
end
function cue(notes,tick,span)
 if tick%span~=0 then return end
 local hz=notes[math.floor(tick/span)%#notes+1]
 if hz>0 then tone(hz,hz,span/65) end
end
function checkpoint(prefix,values)
 for k,v in ipairs(values) do remember(prefix..k,v) end
end
function restore_values(prefix,defaults)
 local v={}
 for k,d in ipairs(defaults) do v[k]=recall(prefix..k,d) end
 return v
end
function emit(pool,x,y,n,speed,life)
 for i=1,math.min(n,64) do
  if #pool>=128 then return end
  local b,s=body_new(pool,x,y,0,"spark"),speed*(0.45+0.55*(i*17%29)/29)
  b.vx=s*math.cos(i*2.39996) b.vy=s*math.sin(i*2.39996) b.life=life
 end
end
function particles(pool,gravity,dt)
 for i=1,#pool do
  local b=pool[i]
  advance_body(b,0,gravity,0.3,dt)
  b.life=b.life-dt b.alive=b.life>0
 end
 prune(pool)
end
function prefab(parts,x,y,z,yaw,size,level)
 at(x,y,z,yaw,size)
 for i=1,#parts do
  local p=parts[i]
  local a,b,c,u,v,w=p[1],p[2],p[3],p[4],p[5],p[6]
  if (p[8] or 0)<=level then
   if kit_world then box(a-u/2,b-v/2,c,a+u/2,b+v/2,c+w,p[7]) else block(a,b,c,u,v,w,p[7],0) end
  end
 end
 pop()
end
function terrain_patch(rows,x,y,z,dx,dy,scale,color)
 for j=1,#rows-1 do
  local m,r,s={},rows[j],rows[j+1]
  for i=1,#r-1 do
   local px,py=x+(i-1)*dx,y+(j-1)*dy
   local a,c={px,py,z+scale*r[i]},{px+dx,py+dy,z+scale*s[i+1]}
   local b,d={px+dx,py,z+scale*r[i+1]},{px,py+dy,z+scale*s[i]}
   for k,p in ipairs({a,b,c,a,c,d}) do m[#m+1]=p end
  end
  mesh(m,color)
 end
end
function machine(a,state,dt)
 if a.state~=state then a.state=state a.age=0 return true end
 a.age=a.age+dt
 return false
end
function seek(a,b,speed,rate,dt)
 local dx,dy=b.x-a.x,b.y-a.y
 local d=math.sqrt(dx*dx+dy*dy)
 if d>0 then a.angle=steer(a.angle,math.atan(dy,dx),rate*dt) end
 local s=math.min(speed,d/math.max(dt,0.00001))
 a.vx=s*math.cos(a.angle) a.vy=s*math.sin(a.angle)
 advance_body(a,0,0,0,dt)
end
)lua";

} // namespace cart
