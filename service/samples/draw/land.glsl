// Landscapes: a height field seen by a camera, with water, mist, sun and clouds.
uniform int kind; // 0 mountains, 1 dunes, 2 karst peaks, 3 open sea
uniform vec3 sun; // direction
uniform vec3 sunLight;
uniform vec3 zenith;
uniform vec3 horizon;
uniform vec3 ground;
uniform vec4 camera; // x, height, z, pitch
uniform float zoom;
uniform float water; // height of the water, below 0 for none
uniform float snow; // height from which snow lies
uniform float mist;
uniform float clouds;
uniform float seed;

float land(vec2 p, int octaves) {
  p += seed;
  if (kind == 3) return -1.;
  if (kind == 1) {
    vec2 q = p * .22 + .6 * noise(p * .13);
    float ridge = 1. - abs(2. * noise(q) - 1.);
    float low = pow(ridge, 1.6) * 1.5 + .6 * noise(p * .07);
    return low + .012 * sin(34. * p.x + 9. * noise(p * 2.2) + 11. * p.y);
  }
  if (kind == 2) {
    float peaks = 0.;
    vec2 cell = floor(p * .42);
    for (int y = -1; y <= 1; y++) for (int x = -1; x <= 1; x++) {
      vec2 c = cell + vec2(x, y);
      vec2 at = (c + .5 + .6 * (vec2(hash(c), hash(c + 7.7)) - .5)) / .42;
      float tall = .7 + 2.2 * hash(c + 3.1) * hash(c + 1.7);
      float wide = .55 + .5 * hash(c + 9.2);
      peaks = max(peaks, tall * exp(-pow(length(p - at) / wide, 3.2)));
    }
    return peaks * (.8 + .45 * fbm(p * 2.3, octaves - 2)) + .12 * noise(p);
  }
  float sum = 0., part = 1., weight = 1.;
  vec2 q = p * .23;
  for (int i = 0; i < octaves; i++) {
    float ridge = 1. - abs(2. * noise(q) - 1.);
    ridge *= ridge * weight;
    weight = clamp(ridge * 1.7, 0., 1.);
    sum += ridge * part;
    q = turn * q + 3.1;
    part *= .47;
  }
  return sum * 1.75 - .35;
}

vec3 sky(vec3 ray) {
  float up = max(ray.y, 0.);
  vec3 tone = mix(horizon, zenith, 1. - exp(-5.5 * up));
  float toward = max(dot(ray, sun), 0.);
  tone += sunLight * (.35 * pow(toward, 9.) + .55 * pow(toward, 60.) + 9. * smoothstep(.9994, .9997, toward));
  if (clouds > 0. && ray.y > .005) {
    vec2 p = ray.xz / (ray.y + .09) * .75 + seed;
    float body = fbm(p * vec2(1., 1.5) + .9 * fbm(p * 1.9, 4), 7);
    float cover = smoothstep(.78 - .42 * clouds, .98 - .2 * clouds, body);
    float thick = smoothstep(.6, 1.05, body);
    vec3 lit = mix(horizon * 1.12 + sunLight * (.25 + .9 * pow(toward, 5.)), mix(zenith, horizon, .45) * .8, thick);
    tone = mix(tone, lit, cover * smoothstep(0., .09, ray.y) * .92);
  }
  return tone;
}

vec3 airBefore(vec3 tone, vec3 ray, float far, float height) {
  float toward = pow(max(dot(ray, sun), 0.), 6.);
  vec3 air = mix(horizon, horizon + .5 * sunLight, toward);
  float low = exp(-2.2 * max(height, 0.));
  float part = 1. - exp(-far * (.011 + .055 * mist * low) * (.35 + mist));
  return mix(tone, air, clamp(part, 0., 1.));
}

float march(vec3 from, vec3 ray, float farthest, int octaves) {
  float far = .02, before = .02;
  for (int i = 0; i < 420; i++) {
    vec3 at = from + ray * far;
    float gap = at.y - land(at.xz, octaves);
    if (gap < .0006 * far) {
      float a = before, b = far;
      for (int j = 0; j < 7; j++) {
        float mid = .5 * (a + b);
        vec3 m = from + ray * mid;
        if (m.y < land(m.xz, octaves)) b = mid; else a = mid;
      }
      return b;
    }
    before = far;
    far += max(gap * .32, .0015 * far);
    if (far > farthest || at.y > 4.5) break;
  }
  return -1.;
}

vec3 groundAt(vec3 at, vec3 ray, float far) {
  float e = max(.0011 * far, .002);
  float h = land(at.xz, 11);
  vec3 normal = normalize(vec3(h - land(at.xz + vec2(e, 0), 11), e, h - land(at.xz + vec2(0, e), 11)));
  float flatness = normal.y;
  float grain = fbm(at.xz * 19., 4);
  vec3 rock = mix(vec3(.16, .14, .13), vec3(.3, .27, .24), grain);
  vec3 tone = kind == 1 ? ground * (.85 + .3 * grain) : mix(rock, ground * (.55 + .9 * grain), smoothstep(.55, .83, flatness + .15 * (grain - .5)));
  if (kind == 2) tone = mix(ground * .5, ground, grain) * (.7 + .6 * noise(at.xz * 60.));
  float white = smoothstep(snow - .12, snow + .25, at.y + .35 * (grain - .5)) * smoothstep(.42, .62, flatness);
  tone = mix(tone, vec3(.82, .86, .95), white);
  float shade = 1.;
  float reach = .03;
  for (int i = 0; i < 34; i++) {
    vec3 p = at + sun * reach;
    float gap = p.y - land(p.xz, 6);
    shade = min(shade, 9. * gap / reach + .25);
    reach += clamp(gap * .6, .025, .4);
    if (shade < 0.) break;
  }
  shade = clamp(shade, 0., 1.);
  float direct = max(dot(normal, sun), 0.) * shade;
  vec3 light = sunLight * direct * 2.3 + mix(horizon, zenith, .5 + .5 * normal.y) * (.35 + .5 * normal.y);
  return tone * light;
}

vec3 look(vec3 from, vec3 ray, int octaves) {
  float far = kind == 3 ? -1. : march(from, ray, 60., octaves);
  if (far < 0.) return sky(ray);
  vec3 at = from + ray * far;
  return airBefore(groundAt(at, ray, far), ray, far, at.y);
}

void main() {
  vec2 uv = gl_FragCoord.xy / size;
  vec2 q = (gl_FragCoord.xy - .5 * size) / min(size.x, size.y);
  vec3 from = camera.xyz;
  if (kind != 3) from.y += max(land(from.xz, 5), water);
  float c = cos(camera.w), s = sin(camera.w);
  vec3 ray = normalize(vec3(q.x, q.y, zoom));
  ray = vec3(ray.x, c * ray.y + s * ray.z, c * ray.z - s * ray.y);

  float far = kind == 3 ? -1. : march(from, ray, 60., 10);
  float toWater = water > -.5 && ray.y < 0. ? (water - from.y) / ray.y : -1.;
  vec3 light;
  if (toWater > 0. && (far < 0. || toWater < far)) {
    vec3 at = from + ray * toWater;
    float calm = kind == 3 ? 1. : .16;
    float fine = 1. / (1. + .12 * toWater);
    vec2 w = at.xz * (kind == 3 ? vec2(1.4, 3.4) : vec2(5., 16.));
    float e = .02;
    float h = fbm(w, 6), hx = fbm(w + vec2(e, 0), 6), hz = fbm(w + vec2(0, e), 6);
    vec3 normal = normalize(vec3((h - hx) / e * .13 * calm * fine, 1., (h - hz) / e * .2 * calm * fine));
    vec3 back = reflect(ray, normal);
    back.y = abs(back.y) + .003;
    float mirror = .04 + .96 * pow(1. - max(dot(-ray, normal), 0.), 5.);
    vec3 deep = mix(zenith, ground, .35) * .16;
    vec3 seen = look(at + vec3(0, .004, 0), normalize(back), 7);
    light = mix(deep, seen, clamp(mirror * 1.05, 0., 1.) * .93 + .05);
    light = airBefore(light, ray, toWater, 0.);
  } else if (far > 0.) {
    vec3 at = from + ray * far;
    light = airBefore(groundAt(at, ray, far), ray, far, at.y);
  } else {
    light = sky(ray);
  }
  color = vec4(develop(light, uv), 1.);
}
