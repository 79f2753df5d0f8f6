layout(location = 0) in vec3 vertexPosition;
out vec2 fragTexCoord;

void main() {
    fragTexCoord = vertexPosition.xy * .5 + .5;
    gl_Position = vec4(vertexPosition.xy, 0, 1);
}
