// SKINNED: follows bones. BILLBOARD: vertices around a centre, which always face the camera. BAND: vertices on both sides of a line.
layout(location = 0) in vec3 vertexPosition;
layout(location = 1) in vec2 vertexTexCoord;
layout(location = 2) in vec3 vertexNormal;
layout(location = 3) in vec4 vertexColor;
layout(location = 4) in vec2 vertexTexCoord2;    // on a mask; or the offset of a vertex from its centre
layout(location = 5) in vec4 vertexBoneIds;
layout(location = 6) in vec4 vertexBoneWeights;
layout(location = 7) in vec3 smoothNormal;       // for outlines: leaves no gaps at hard edges
layout(location = 8) in vec4 rowX;
layout(location = 9) in vec4 rowY;
layout(location = 10) in vec4 rowZ;
layout(location = 11) in vec4 tint;

uniform mat4 viewProjection;
uniform vec3 eye, right, up;
uniform vec4 _MainTex_Tiling;            // scale, offset
uniform float _OutlineWidth;
#ifdef SKINNED
uniform vec4 bones[96];
#endif

out vec3 place;
out vec2 uv;
out vec4 colour;
out vec2 maskUv;

void main() {
    vec4 p = vec4(vertexPosition, 1);
#ifdef SKINNED
    ivec4 bone = ivec4(vertexBoneIds) * 3;
    vec4 weight = vertexBoneWeights;
    vec4 x = bones[bone.x] * weight.x + bones[bone.y] * weight.y + bones[bone.z] * weight.z + bones[bone.w] * weight.w;
    vec4 y = bones[bone.x + 1] * weight.x + bones[bone.y + 1] * weight.y + bones[bone.z + 1] * weight.z + bones[bone.w + 1] * weight.w;
    vec4 z = bones[bone.x + 2] * weight.x + bones[bone.y + 2] * weight.y + bones[bone.z + 2] * weight.z + bones[bone.w + 2] * weight.w;
#else
    vec4 x = rowX, y = rowY, z = rowZ;
#endif
    place = vec3(dot(x, p), dot(y, p), dot(z, p));
#ifdef BILLBOARD
    place += right * vertexTexCoord2.x + up * vertexTexCoord2.y;
#endif
#ifdef BAND
    vec3 way = vec3(dot(x.xyz, vertexNormal), dot(y.xyz, vertexNormal), dot(z.xyz, vertexNormal));
    place += normalize(cross(way, eye - place) + vec3(1e-9)) * vertexTexCoord2.x;
#endif
#ifdef OUTLINE_FILL
    vec3 n = dot(smoothNormal, smoothNormal) > .01 ? smoothNormal : vertexNormal;
    place += normalize(vec3(dot(x.xyz, n), dot(y.xyz, n), dot(z.xyz, n))) * _OutlineWidth;
#endif
    uv = vertexTexCoord * _MainTex_Tiling.xy + _MainTex_Tiling.zw;
    colour = vertexColor * tint;
    maskUv = vertexTexCoord2;
    gl_Position = viewProjection * vec4(place, 1);
#ifdef OUTLINE_MASK
    gl_Position.z -= .0006 * gl_Position.w;      // in front of the outline, which is therefore only visible around the object
#endif
}
