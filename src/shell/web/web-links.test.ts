/*
 * Checks how addresses are sorted into kinds of navigation and reduced to in-app paths, using the
 * hosts of a test phone's service.
 */
import { expect, test } from 'vitest';
import { ServiceHosts } from '../../net/service-hosts.ts';
import { TestPhone } from '../../platform/test-dependencies.ts';
import { classifyNavigation, inAppPathOf } from './web-links.ts';

const { deps } = new TestPhone();
const hosts = new ServiceHosts(deps.service, deps.clock);

// `URL` lowercases the host and drops 443 as the https default, so the second row has an empty
// port. Its path is not exactly `/login`, hence 'site'. Text before an `@` is a user name, not the
// host.
test.each([
  ['https://www.tavlo.test/works/1', 'site'],
  ['https://TAVLO.test:443/login/help', 'site'],
  ['https://www.tavlo.test:80/x', 'site'],
  ['https://www.tavlo.test/login?next=%2F', 'webLogin'],
  ['https://tavlo.test/upload', 'upload'],
  ['https://www.tavlo.test:8443/x', 'external'],
  ['http://www.tavlo.test/x', 'external'],
  ['https://www.tavlo.test.evil.example/', 'external'],
  ['https://www.tavlo.test@evil.example/', 'external'],
  ['tel:123', 'systemScheme'],
  ['mailto:a@tavlo.test', 'systemScheme'],
  ['javascript:alert(1)', 'blocked'],
  ['intent://x', 'blocked'],
  ['data:text/html,hello', 'blocked'],
])('%s is %s', (url, kind) => {
  expect(classifyNavigation(new URL(url), hosts)).toBe(kind);
});

// `URL` gives an https address without a path the pathname "/", which the first row relies on.
test.each([
  ['https://www.tavlo.test', '/'],
  ['https://www.tavlo.test/billing?a=1#checkout', '/billing?a=1#checkout'],
  // Resolved against the service, this path would name another host.
  ['https://www.tavlo.test//evil.example/x', '/'],
])('the in-app path of %s is %s', (url, path) => {
  expect(inAppPathOf(new URL(url))).toBe(path);
});
