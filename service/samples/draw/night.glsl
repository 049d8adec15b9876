// Night skies over a dark ridge: stars, the Milky Way or northern lights, and a lit tent.
uniform float seed;
uniform float way; // how bright the Milky Way is
uniform float aurora;
uniform float tent; // where it stands, from 0 to 1; below 0 for none
uniform vec3 zenith;
uniform vec3 horizon;

vec3 stars(vec2 p, float scale, float rare) {
  vec2 cell = floor(p * scale);
  float pick = hash(cell + seed);
  if (pick < rare) return vec3(0);
  vec2 at = fract(p * scale) - .5 - .6 * (vec2(hash(cell + 2.3), hash(cell + 5.1)) - .5);
  float bright = pow((pick - rare) / (1. - rare), 3.);
  vec3 tint = mix(vec3(1., .82, .66), vec3(.7, .84, 1.), hash(cell + 8.8));
  return tint * (.25 + 2.6 * bright) * exp(-dot(at, at) * mix(190., 70., bright));
}

float ridge(float x, float base, float tall, float freq) {
  return base + tall * (fbm(vec2(x * freq + seed, 3.7 * freq), 8) - .5);
}

void main() {
  vec2 uv = gl_FragCoord.xy / size;
  vec2 p = vec2((uv.x - .5) * size.x / size.y, uv.y);
  vec3 light = mix(horizon, zenith, smoothstep(.1, .75, uv.y));
  vec2 along = mat2(.56, .83, -.83, .56) * (p - vec2(.08, .55));
  float cloud = fbm(along * vec2(2.2, 5.) + seed, 8);
  float band = exp(-pow(along.y * 5.2 + .9 * (cloud - .5), 2.));
  float dust = smoothstep(.45, .75, fbm(along * vec2(5., 11.) + 4. + seed, 8)) * exp(-pow(along.y * 10., 2.));
  vec3 glow = mix(vec3(.32, .36, .62), vec3(.95, .68, .5), smoothstep(.5, -.4, along.x));
  light += way * band * (.25 + cloud) * glow * (1. - .85 * dust) * .5;
  float crowd = 1. + way * 2.5 * band * (1. - dust);
  light += stars(p, 55., .86) + stars(p + 3., 110., .9 - .1 * band) * .7 * crowd + stars(p + 7., 210., .86) * .4 * crowd;
  if (aurora > 0.) {
    for (int i = 0; i < 3; i++) {
      float f = float(i);
      float foot = .34 + .1 * f + .13 * sin(p.x * (3.2 + f) + seed + f * 2.) + .09 * fbm(vec2(p.x * 4., f + seed), 4);
      float up = uv.y - foot;
      float rays = .45 + .9 * noise(vec2(p.x * 42. + 5. * fbm(vec2(p.x * 6., f), 3), uv.y * 1.3 + f * 9.));
      float veil = smoothstep(-.012, .025, up) * exp(-max(up, 0.) * (7. - f)) * rays;
      light += aurora * veil * mix(vec3(.08, .95, .45), vec3(.5, .2, .85), smoothstep(.05, .4, up)) * .8;
    }
  }
  float far = ridge(p.x, .2, .2, 2.2), near = ridge(p.x + 9., .09, .16, 3.4);
  if (uv.y < far) light = horizon * .32 + vec3(.004, .006, .012);
  if (uv.y < near) light = vec3(.006, .008, .012) + .012 * fbm(p * 50., 4);
  if (tent >= 0.) {
    float x = (tent - .5) * size.x / size.y;
    float ground = ridge(x + 9., .09, .16, 3.4) - .012;
    vec2 q = (p - vec2(x, ground)) / .05;
    float side = 1. - abs(q.x) * .72 - q.y;
    float body = smoothstep(0., .04, side) * step(-.1, q.y);
    float lamp = exp(-3. * dot(q - vec2(.1, .25), q - vec2(.1, .25)));
    float seam = 1. - .45 * smoothstep(.05, .0, abs(q.x + .1 * q.y));
    light = mix(light, vec3(1., .5, .14) * (.35 + 1.3 * lamp) * seam, body);
    light += vec3(1., .5, .16) * .11 * exp(-.9 * length(q - vec2(0., .2)));
  }
  color = vec4(develop(light, uv), 1.);
}
