// Blossoms close up, the rest out of focus.
uniform float seed;
uniform float petals;
uniform float notch; // how deep a petal's tip is cut
uniform vec3 inner;
uniform vec3 outer;
uniform vec3 leaf;
uniform vec3 air;

vec4 blossom(vec2 p, float r, float turned, float blur) {
  float a = atan(p.y, p.x) + turned;
  float d = length(p) / r;
  vec4 sum = vec4(0);
  for (int ring = 0; ring < 2; ring++) {
    float f = float(ring);
    float part = 6.28318 / petals;
    float b = a + f * part * .5;
    float local = (fract(b / part) - .5) * 2.;
    float which = floor(b / part);
    float long2 = (1. - .16 * f) * (.93 + .12 * hash(vec2(which, f + seed)));
    float edge = long2 * (pow(max(1. - pow(abs(local), 2.6), 0.), .42) - notch * exp(-30. * local * local));
    float mask = smoothstep(blur + .012, -blur, d - edge);
    float vein = .93 + .1 * noise(vec2(local * 12. + which * 5., d * 3.));
    float fold = .62 + .38 * smoothstep(1.05, .1, abs(local)) + .12 * local;
    vec3 tone = mix(inner, outer, smoothstep(.05, .8, d)) * vein * fold * (.72 + .34 * d + .2 * f * (1. - d));
    sum.rgb = mix(sum.rgb, tone, mask);
    sum.a = max(sum.a, mask);
  }
  float heart = smoothstep(.2 + blur, .13, d);
  vec3 pollen = vec3(.95, .7, .16) * (.55 + .7 * noise(p / r * 42.));
  sum.rgb = mix(sum.rgb, pollen * .85, heart * .9);
  for (int i = 0; i < 14; i++) {
    float b = 6.28318 * (float(i) + .6 * hash(vec2(i, seed))) / 14.;
    float reach = .24 + .16 * hash(vec2(i, 3.));
    vec2 tip = vec2(cos(b), sin(b)) * reach;
    sum.rgb = mix(sum.rgb, vec3(1., .78, .25), smoothstep(.026 + blur * .4, .014, length(p / r - tip)));
  }
  return sum;
}

void main() {
  vec2 uv = gl_FragCoord.xy / size;
  vec2 p = (gl_FragCoord.xy - .5 * size) / min(size.x, size.y);
  float wash = fbm(p * 1.3 + seed, 3);
  vec3 light = mix(leaf, air, smoothstep(.25, .72, wash + .35 * (uv.y - .5)));
  for (int i = 0; i < 40; i++) {
    vec2 at = vec2(hash(vec2(i, seed)) * 2. - 1., hash(vec2(i, seed + 1.)) * 2. - 1.) * vec2(.9, 1.);
    float r = .05 + .1 * hash(vec2(i, 2.));
    float d = length(p - at) / r;
    vec3 tint = mix(air, outer, hash(vec2(i, 5.)));
    light = mix(light, tint, smoothstep(1., .86, d) * (.1 + .26 * hash(vec2(i, 9.))) * (.75 + .25 * d));
  }
  for (int i = 0; i < 9; i++) {
    float f = float(i) / 8.;
    float blur = mix(.42, .0, pow(f, .7));
    vec2 at = i == 8 ? vec2(-.04, -.02) : vec2(hash(vec2(i, seed + 4.)) - .5, hash(vec2(i, seed + 6.)) - .5) * vec2(1.5, 1.6);
    float r = mix(.2, .3, f) * (i == 8 ? 1.25 : .85 + .3 * hash(vec2(i, 7.)));
    vec2 lean = (p - at) * vec2(1., 1. + .35 * hash(vec2(i, 8.)));
    vec4 one = blossom(lean, r, 6.28 * hash(vec2(i, seed + 2.)), blur);
    float shadow = smoothstep(1.5, .7, length(lean + vec2(-.02, .03)) / r) * .32 * f;
    light = mix(light * (1. - shadow), mix(one.rgb, light, .25 * (1. - f)), one.a * mix(.75, 1., f));
  }
  light += air * .16 * exp(-2.2 * length(p - vec2(.4, .6)));
  color = vec4(develop(light, uv), 1.);
}
