#extension GL_ARB_texture_gather : enable
// The lighting of a stage on a type of surface: 0 felt, 1 painted wood, 2 paper, 3 enamel, 4 glowing, 5 paper sea.
uniform vec3 eye, sunWay, sunColour, skyColour, groundColour, hazeColour;
uniform vec2 hazeRange;
uniform float time;
#ifdef LAMPS
uniform vec4 lampPlaces[4], lampColours[4];      // W of lampPlaces is the inverse square of the range
#endif
#ifdef PAINTED
uniform float _PulseEnabled, _GlowIntensity, _WhiteRatio;
#endif

// Converts a linear surface colour to the colour on the screen. The result's alpha is how much the surface turns away from the camera.
vec4 lighted(vec3 c, vec3 n, vec3 place, int surface, float occlusion, float sunlight) {
    vec3 toEye = eye - place;
    float far = length(toEye);
    vec3 v = toEye / far;
    bool isFelt = surface == 0, isPaper = surface == 2 || surface == 5, isShiny = surface == 3 || surface == 5;
#ifdef SKINNED
    sunlight = mix(.35, 1., sunlight);                                      // some sun reaches characters in the shade, where cream muzzles would look grey
#endif
    float facing = max(dot(n, v), 0.), wrap = isFelt ? .55 : isPaper ? .45 : .25;

    float sun = clamp((dot(n, sunWay) + wrap) / (1 + wrap), 0., 1.);
    sun *= mix(1., sunlight, clamp(sun * 4, 0., 1.));
    vec3 sky = mix(groundColour, skyColour, n.y * .5 + .5);
    vec3 shade = mix(vec3(.52, .38, .50), vec3(1), occlusion);              // corners become plum, never black
    vec3 light = sunColour * sun * mix(1., occlusion, .4) + sky * shade * shade;
#ifdef LAMPS
    for (int i = 0; i < 4; i++) {
        vec3 way = lampPlaces[i].xyz - place;
        float square = dot(way, way), near = max(1 - square * lampPlaces[i].w, 0.);
        light += lampColours[i].rgb * (near * near * max((dot(n, way) * inversesqrt(square + 1e-6) + wrap) / (1 + wrap), 0.));
    }
#endif
    vec3 deep = c * mix(vec3(1), c / max(max(c.r, c.g), max(c.b, .01)), .35 * (1 - sun));   // more saturated in the shade
    float edge = 1 - facing;
    edge *= edge * edge;
    vec3 lit = deep * light;
    if (isFelt) lit += mix(c, vec3(1), .25) * sky * (edge * .55 * occlusion);                // backlit wool
    float gleam = max(dot(n, normalize(sunWay + v)), 0.);
    gleam *= gleam; gleam *= gleam; gleam *= gleam; gleam *= gleam; gleam *= gleam;          // to the power of 32
    gleam *= gleam * gleam;
    if (isShiny) lit += sunColour * (sun * gleam * .9) + sky * (edge * .5);
    if (surface == 4) lit = c * min(1.35, 1 / max(max(c.r, c.g), max(c.b, .01)));           // as bright as possible without changing honey to lemon
#ifdef PAINTED
    float pulse = _PulseEnabled * (.5 + .5 * sin(time * 5.)) * .35;
    lit = mix(lit, vec3(1), clamp(_WhiteRatio + pulse, 0., 1.)) + c * _GlowIntensity;
#endif
    lit = max(mix(vec3(dot(lit, vec3(.3, .6, .1))), lit, 1.12), 0.);                        // slightly more saturated
    lit = mix(lit, hazeColour, smoothstep(hazeRange.x, hazeRange.y, far) * .85);
    vec3 root = sqrt(lit);
    return vec4(root * .9842 + sqrt(root) * .0805 - lit * .0652, edge);                      // approximates the power of 1 / 2.2
}
