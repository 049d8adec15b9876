// Tall trunks in mist, with the sun coming through.
uniform float seed;
uniform vec3 air;
uniform vec3 leaf;
uniform vec3 sunLight;
uniform vec2 sunAt;

void main() {
  vec2 uv = gl_FragCoord.xy / size;
  vec2 p = (gl_FragCoord.xy - .5 * size) / min(size.x, size.y);
  vec2 toSun = p - sunAt;
  vec3 light = air * (.75 + .35 * uv.y) + sunLight * (.9 * exp(-5. * length(toSun)) + .25 * exp(-1.6 * length(toSun)));
  for (int layer = 0; layer < 9; layer++) {
    float f = float(layer) / 8.;
    float wide = mix(.07, .4, f * f);
    vec3 tone = mix(light * .9, mix(leaf * .1, vec3(.02, .018, .015), .6), .1 + .82 * pow(f, 1.3));
    float x = p.x / wide + float(layer) * 5.3 + seed;
    float cell = floor(x);
    float at = .5 + .5 * (hash(vec2(cell, layer)) - .5);
    float lean = .12 * (hash(vec2(cell, 3.)) - .5) * p.y / wide;
    float thick = mix(.08, .15, hash(vec2(cell, 6.))) * (1. - .25 * uv.y) + .015 * (fbm(vec2(cell * 3., p.y * 9.), 4) - .5);
    float d = abs(fract(x) - at - lean) - thick;
    float bark = .75 + .6 * fbm(vec2((fract(x) - at) * 26., p.y * 5. + cell), 5);
    float trunk = smoothstep(.012, -.012, d) * step(.25, hash(vec2(cell, 9.)));
    float rim = exp(d * 30.) * max(0., 1.2 - 1.6 * length(toSun)) * step(0., (fract(x) - at) * sign(sunAt.x - p.x));
    light = mix(light, tone * bark + sunLight * rim * .35 * (1. - f), trunk);
    float crown = fbm(p * mix(11., 6., f) + float(layer) * 4. + seed, 9);
    float cover = smoothstep(.56, .6, crown + .42 * (uv.y - .86) + .06 * f);
    vec3 green = mix(tone * 1.2, leaf * (.3 + 1.1 * max(0., .9 - length(toSun))), .5) * (.5 + crown);
    light = mix(light, green, cover * .9);
    float ground = -.36 - .13 * f + .05 * fbm(vec2(p.x * 4. + float(layer), seed), 6);
    vec3 fern = mix(tone, leaf * .5, .4) * (.35 + 1.1 * fbm(p * vec2(34., 60.) / (1. + f), 5));
    light = mix(light, fern, smoothstep(.02, -.01, p.y - ground));
    light = mix(light, air + .4 * sunLight * exp(-2. * length(toSun)), .13 * (1. - f));
  }
  float angle = atan(toSun.y, toSun.x);
  float rays = smoothstep(.42, .8, fbm(vec2(angle * 7., seed), 5)) * smoothstep(0., .35, length(toSun)) * exp(-1.3 * length(toSun));
  light += sunLight * rays * .75 * smoothstep(.3, -.3, toSun.y);
  color = vec4(develop(light, uv), 1.);
}
