// City lights out of focus, behind a person, a rainy window or a lit street.
uniform int kind; // 0 street with a person, 1 rainy window, 2 person in studio light
uniform float seed;
uniform vec3 warm;
uniform vec3 cool;
uniform vec3 dark;

vec3 discs(vec2 p, float scale, float wide, float rare) {
  vec3 sum = vec3(0);
  vec2 cell = floor(p * scale);
  for (int y = -1; y <= 1; y++) for (int x = -1; x <= 1; x++) {
    vec2 c = cell + vec2(x, y);
    float pick = hash(c + seed);
    if (pick < rare) continue;
    vec2 at = (c + .5 + .8 * (vec2(hash(c + 1.3), hash(c + 4.1)) - .5)) / scale;
    float r = wide / scale * (.7 + .5 * hash(c + 6.6));
    float d = length(p - at) / r;
    vec3 tint = mix(warm, cool, smoothstep(.45, .75, hash(c + 9.4)));
    tint = mix(tint, vec3(1., .25, .2), step(.9, hash(c + 3.9)));
    sum += tint * (smoothstep(1., .93, d) * (.55 + .45 * d * d)) * (.25 + .75 * hash(c + 2.2));
  }
  return sum;
}

float line(vec2 p, vec2 a, vec2 b, float r) {
  vec2 ab = b - a;
  return length(p - a - ab * clamp(dot(p - a, ab) / dot(ab, ab), 0., 1.)) - r;
}

// Someone standing, one unit tall, feet at 0: under an umbrella, or in a cloak with a sword.
float person(vec2 p) {
  float legs = min(line(p, vec2(-.035, .3), vec2(-.045, .0), .022), line(p, vec2(.035, .3), vec2(.05, .0), .022));
  float head = length((p - vec2(0, .86)) * vec2(1.15, 1.)) - .062;
  float hair = line(p, vec2(-.012, .86), vec2(-.035, .7), .045);
  float neck = line(p, vec2(0, .82), vec2(0, .74), .022);
  float width = kind == 0 ? mix(.135, .075, smoothstep(.2, .62, p.y)) : mix(.27, .07, smoothstep(.0, .66, p.y));
  width += .012 * sin(p.y * 23. + p.x * 9.) * smoothstep(.6, .1, p.y);
  width *= smoothstep(.775, .73, p.y);
  float hem = kind == 0 ? .26 : .02 + .006 * sin(p.x * 40.);
  float coat = max(abs(p.x + (kind == 0 ? 0. : .05 * (1. - p.y) * sin(p.y * 6.))) - width, max(p.y - .775, hem - p.y));
  float all = min(min(min(legs, head), min(hair, neck)), coat);
  if (kind == 0) {
    vec2 u = p - vec2(.05, .88);
    float dome = max(length(u * vec2(.78, 1.15)) - .25, -u.y + .03 * abs(cos(u.x * 15.)));
    all = min(all, min(dome, line(p, vec2(.05, 1.12), vec2(.075, .52), .005)));
    return min(all, line(p, vec2(.06, .7), vec2(.1, .56), .028));
  }
  all = min(all, line(p, vec2(.07, .7), vec2(.19, .5), .026));
  all = min(all, line(p, vec2(.185, .5), vec2(.33, .05), .008));
  return min(all, line(p, vec2(.165, .46), vec2(.23, .48), .008));
}

void main() {
  vec2 uv = gl_FragCoord.xy / size;
  vec2 p = (gl_FragCoord.xy - .5 * size) / size.x;
  vec3 light = mix(dark * .5, dark, uv.y) + .12 * warm * exp(-pow((uv.y - .5) * 3.4, 2.)) * (.5 + fbm(p * 3. + seed, 4));
  if (kind == 0) {
    float street = smoothstep(.02, -.02, p.y + .32);
    vec2 q = street > .5 ? vec2(p.x, -.64 - p.y) : p;
    q.x += street * .02 * (noise(vec2(p.x * 30., p.y * 90.)) - .5);
    float high = smoothstep(-.4, -.2, q.y) * smoothstep(.75, .1, q.y);
    vec3 glow = (discs(q, 3.6, .36, .35) + .8 * discs(q + 3., 6.5, .36, .45) + .6 * discs(q + 7., 11., .36, .6)) * high;
    light += glow * mix(1., .32, street);
  } else if (kind == 1) {
    vec3 glow = discs(p, 2.7, .42, .35) + .7 * discs(p + 5., 4.6, .4, .4);
    light += glow * .55;
    for (int layer = 0; layer < 3; layer++) {
      float scale = 13. + 13. * float(layer);
      vec2 cell = floor(p * scale + float(layer) * 7.3);
      float pick = hash(cell + seed);
      if (pick < .35) continue;
      vec2 at = fract(p * scale + float(layer) * 7.3) - .5 - .5 * (vec2(hash(cell + 1.), hash(cell + 2.)) - .5);
      at.y *= .82;
      at += .05 * (vec2(noise(p * 60.), noise(p * 60. + 9.)) - .5);
      float r = .13 + .2 * pick * hash(cell + 4.);
      float d = length(at) / r;
      if (d > 1.) continue;
      vec2 bent = p - at / scale * 7. * (.5 + d);
      vec3 through = dark * .3 + 1.15 * (discs(vec2(bent.x, -bent.y), 2.7, .42, .35) + .5 * discs(bent + 5., 4.6, .4, .4));
      through *= 1. - .75 * smoothstep(.6, 1., d);
      through += vec3(1.1) * smoothstep(.16, .05, length(at / r - vec2(-.3, .42)));
      light = mix(light, through, smoothstep(1., .9, d));
    }
  } else {
    float floorAt = -.42;
    float up = p.y < floorAt ? 2. * floorAt - p.y : p.y;
    vec2 q = vec2(p.x + (p.y < floorAt ? .03 * (noise(vec2(p.x * 14., p.y * 90.)) - .5) : 0.), up);
    float d = length(q - vec2(0, .04));
    float smoke = fbm(q * vec2(2.4, 4.) + seed, 7);
    light = dark * (.3 + smoke);
    light += mix(warm, cool, smoothstep(-.4, .45, q.y)) * (smoothstep(.36, .352, d) * (.85 + .3 * smoke) + .42 * exp(-7. * max(d - .36, 0.)) * (.4 + smoke));
    if (p.y < floorAt) light *= .34 * exp(2.4 * (p.y - floorAt));
  }
  if (kind != 1) {
    vec2 foot = kind == 0 ? vec2(.1, -.5) : vec2(0, -.44);
    float tall = kind == 0 ? .62 : .6;
    vec2 q = (p - foot) / tall;
    float mirror = smoothstep(.012, -.012, person(vec2(q.x + .02 * sin(q.y * 60.), -q.y))) * step(q.y, 0.);
    light *= 1. - .8 * mirror * exp(1.5 * q.y);
    float d = person(q);
    vec3 edge = (warm * step(0., q.x) + cool * step(q.x, 0.)) * exp(min(d, 0.) * 160.) * (kind == 0 ? .5 : .25);
    light = mix(light, vec3(.008, .008, .013) + edge, smoothstep(.003, -.003, d));
  }
  color = vec4(develop(light, uv), 1.);
}
