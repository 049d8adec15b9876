#version 300 es
precision highp float;
uniform vec2 size;
out vec4 color;

float hash(vec2 p) {
  p = fract(p * vec2(123.34, 456.21));
  p += dot(p, p + 45.32);
  return fract(p.x * p.y);
}

float noise(vec2 p) {
  vec2 i = floor(p), f = fract(p);
  vec2 u = f * f * f * (f * (f * 6. - 15.) + 10.);
  return mix(mix(hash(i), hash(i + vec2(1, 0)), u.x), mix(hash(i + vec2(0, 1)), hash(i + vec2(1, 1)), u.x), u.y);
}

const mat2 turn = mat2(1.6, 1.2, -1.2, 1.6);

float fbm(vec2 p, int octaves) {
  float sum = 0., part = .5;
  for (int i = 0; i < octaves; i++) {
    sum += part * noise(p);
    p = turn * p;
    part *= .5;
  }
  return sum;
}

// A film's way with light: soft highlights, contrast, a darker rim and fine grain.
uniform float exposure;
vec3 develop(vec3 light, vec2 uv) {
  light = max(light * exposure, 0.);
  light = light / (1. + .28 * light);
  float grey = dot(light, vec3(.3, .59, .11));
  light = max(mix(vec3(grey), light, 1.22), 0.);
  light = pow(min(light, 1.), vec3(1. / 2.2));
  light = mix(light, light * light * (3. - 2. * light), .55);
  vec2 q = uv - .5;
  light *= 1. - .5 * dot(q, q);
  return light + (hash(gl_FragCoord.xy * .37) - .5) * .012;
}
