// Draws a texture without lighting. Other features are enabled by the #defines of the material's shader and keywords.
in vec3 place;
in vec2 uv;
in vec4 colour;
in vec2 maskUv;

uniform sampler2D _MainTex;
uniform vec4 _Color;
uniform vec4 clip;                       // left, bottom, right, top in world space

uniform float _PositionTop, _PositionBottom, _AlphaScale, _FillRatio, _PulseRatio, _RampPosition, _FlashAmount, _ShineLocation, _ShineWidth, _WhiteRatio;
uniform sampler2D _RampTex, _SrcTex, _MaskTex, _OutlineTex;
uniform vec4 _GrayscaleBaseColor, _GrayscaleHighlightColor, _GrayscaleOutlineColor;

out vec4 result;

void main() {
    if (place.x < clip.x || place.y < clip.y || place.x > clip.z || place.y > clip.w) discard;
#ifdef CLIP_HEIGHT
    if (place.y > _PositionTop || place.y < _PositionBottom) discard;
#endif
#ifdef CLIP_WIDTH
    if (place.x > _PositionTop || place.x < _PositionBottom) discard;
#endif
    vec4 c = texture(_MainTex, uv) * _Color;
#if !defined(GRAYSCALE) || defined(USE_VERTEX_COLORS)
    c *= colour;
#endif
#ifdef HALO
    c.a *= _AlphaScale;
#endif
#ifdef FLASH
    c.rgb = mix(c.rgb, vec3(1), _WhiteRatio);
#endif
#ifdef GAUGE
    c.rgb = mix(c.rgb, vec3(1), _PulseRatio * .5);
    float aside = uv.y * 2 - 1;          // the end of the gauge is round
    if (_FillRatio < 1 && uv.x > _FillRatio - .035 * (1 - sqrt(max(0, 1 - aside * aside)))) c.a = 0;
#endif
#ifdef TAB_RAMP
    c *= texture(_RampTex, vec2(uv.x + _RampPosition, .5));
#endif
#ifdef USE_GRAYSCALE_COLORING
    float grey = dot(c.rgb, vec3(.3, .6, .1));
    c.rgb = grey < .5 ? mix(_GrayscaleOutlineColor.rgb, _GrayscaleBaseColor.rgb, grey * 2) : mix(_GrayscaleBaseColor.rgb, _GrayscaleHighlightColor.rgb, grey * 2 - 1);
#endif
#ifdef MASKED
    c.a *= texture(_SrcTex, uv).a;
#endif
#ifdef MASKED_WIDGET
    c.a *= texture(_MaskTex, maskUv).a;
#endif
#ifdef MASKED_ICON
    c.a *= texture(_MaskTex, uv).a;
    vec4 line = texture(_OutlineTex, uv);
    c = vec4(mix(c.rgb, line.rgb, line.a), max(c.a, line.a));
    c.rgb = mix(c.rgb, vec3(1), _FlashAmount);
#endif
#ifdef SHINE
    c.rgb += vec3(.5) * (1 - smoothstep(0, _ShineWidth, abs(uv.x + uv.y * .3 - _ShineLocation)));
#endif
#ifdef OUTLINE_FILL
    c = _Color;
#endif
    if (c.a < .004) discard;
    result = c;
}
