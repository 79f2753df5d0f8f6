layout(location = 0) in vec3 vertexPosition;
layout(location = 1) in vec2 vertexTexCoord;
layout(location = 2) in vec3 vertexNormal;
layout(location = 3) in vec4 vertexColor;
layout(location = 8) in mat4 model;

uniform mat4 viewProjection;
uniform vec4 _MainTex_Tiling;            // scale, offset
uniform float _OutlineWidth;

out vec3 place;
out vec2 uv;
out vec4 colour;

void main() {
    vec3 p = vertexPosition;
#ifdef OUTLINE
    p += vertexNormal * _OutlineWidth;
#endif
    place = (model * vec4(p, 1)).xyz;
    uv = vertexTexCoord * _MainTex_Tiling.xy + _MainTex_Tiling.zw;
    colour = vertexColor;
    gl_Position = viewProjection * vec4(place, 1);
}
