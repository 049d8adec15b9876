// A skyline over water, from dusk to night.
uniform float seed;
uniform vec3 zenith;
uniform vec3 horizon;
uniform float lit; // the share of windows with light
uniform float wheel; // where a big wheel turns, from 0 to 1; below 0 for none

vec3 skyAt(vec2 p) {
  vec3 tone = mix(horizon, zenith, smoothstep(.0, .62, p.y));
  float body = fbm(vec2(p.x * 1.7, p.y * 5.5) + seed, 7);
  return mix(tone, tone * .55 + horizon * .55, smoothstep(.5, .8, body) * .75);
}

vec3 scene(vec2 p) {
  vec3 light = skyAt(p);
  for (int layer = 0; layer < 4; layer++) {
    float f = float(layer);
    float wide = mix(.045, .085, f / 3.);
    float x = p.x / wide + f * 13.7 + seed;
    float house = floor(x);
    float tall = (.08 + .3 * pow(hash(vec2(house, f)), 2.2)) * mix(1.25, .72, f / 3.) * (.65 + .7 * noise(vec2(house * .23, f + seed)));
    float edge = abs(fract(x) - .5);
    float gap = .5 - .1 * hash(vec2(house, f + 5.));
    tall -= .018 * step(gap * .72, edge) * step(.5, hash(vec2(house, 8.)));
    if (edge > gap || p.y > tall) {
      float mast = step(.75, hash(vec2(house, f + 3.))) * step(edge, .012) * step(p.y, tall + .045);
      if (mast > 0.) light *= .35;
      continue;
    }
    vec3 wall = mix(horizon * .5, vec3(.018, .02, .035), .3 + .22 * f);
    vec2 grid = vec2(fract(x) * (9. + floor(4. * hash(vec2(house, 1.)))), p.y * 170. / (1. + .25 * f));
    vec2 room = floor(grid), in2 = fract(grid);
    float on = step(1. - lit * (.35 + .9 * hash(vec2(house, 7.))), hash(room + house * 3.1 + f));
    float pane = smoothstep(.1, .2, in2.x) * smoothstep(.95, .8, in2.x) * smoothstep(.15, .3, in2.y) * smoothstep(.95, .8, in2.y);
    vec3 lamp = mix(vec3(1., .66, .3), vec3(.75, .88, 1.), step(.75, hash(room + 4.)));
    light = wall + on * pane * lamp * (.35 + .8 * hash(room + 2.)) * mix(.6, 1.1, f / 3.);
    light += horizon * .2 * smoothstep(.0, tall, p.y);
  }
  if (wheel >= 0.) {
    vec2 q = p - vec2((wheel - .5) * size.x / size.y, .2);
    float r = length(q), turn2 = atan(q.y, q.x);
    float rim = smoothstep(.004, .0015, abs(r - .15)) + .6 * smoothstep(.003, .001, abs(r - .135));
    float spoke = smoothstep(.0025, .0008, abs(sin(turn2 * 12.)) * r / 12.) * step(r, .15) * .3;
    float leg = smoothstep(.005, .002, abs(abs(q.x) - (-q.y) * .42)) * step(q.y, 0.) * step(-.2, q.y);
    float step24 = 6.28318 / 24.;
    float near = (floor(turn2 / step24) + .5) * step24;
    float cabin = smoothstep(.0085, .006, length(q - .157 * vec2(cos(near), sin(near))));
    vec3 tint = mix(vec3(1., .35, .6), vec3(.4, .6, 1.), .5 + .5 * sin(turn2 * 2.));
    light = mix(light, tint * 1.5, clamp(rim + spoke, 0., 1.));
    light = mix(light, vec3(.9, .85, .9), leg * .5);
    light += cabin * tint * 2.2 + tint * .1 * exp(-26. * abs(r - .15));
  }
  return light;
}

void main() {
  vec2 uv = gl_FragCoord.xy / size;
  float shore = .3;
  vec2 p = vec2((uv.x - .5) * size.x / size.y, uv.y - shore);
  vec3 light;
  if (p.y < 0.) {
    float deep = -p.y / shore;
    vec3 sum = vec3(0);
    for (int i = 0; i < 22; i++) {
      float f = float(i) / 21.;
      float wave = fbm(vec2(p.x * 16., p.y * 150. / (.3 + deep)) + seed + f * .7, 4) - .5;
      vec2 q = vec2(p.x + .02 * wave * (.3 + deep), -p.y * (1. + .2 * wave) + (f - .3) * .22 * deep + .02 * wave);
      sum += scene(vec2(q.x, max(q.y, .001)));
    }
    light = sum / 22. * vec3(.68, .72, .82) * (1. - .35 * deep);
  } else {
    light = scene(p);
    light += vec3(1., .6, .3) * .14 * exp(-34. * p.y);
  }
  color = vec4(develop(light, uv), 1.);
}
