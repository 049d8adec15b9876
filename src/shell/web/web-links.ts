import { validateInAppPath } from '../../net/in-app-path.ts';
import type { ServiceHosts } from '../../net/service-hosts.ts';

/** What a page is about to open. */
export type NavigationKind = 'site' | 'webLogin' | 'upload' | 'external' | 'systemScheme' | 'blocked';

export function classifyNavigation(url: URL, hosts: ServiceHosts): NavigationKind {
  if (/^(tel|mailto|sms):$/.test(url.protocol)) return 'systemScheme';
  // Documents without a site, such as `data:`, are refused too: nobody could tell who wrote them.
  if (!/^https?:$/.test(url.protocol)) return 'blocked';
  if (!isOwnWebOrigin(url, hosts)) return 'external';
  if (url.pathname === '/login') return 'webLogin';
  return url.pathname === '/upload' ? 'upload' : 'site';
}

/** A page of the service, on either of its hosts. */
export function isOwnWebOrigin(url: URL, hosts: ServiceHosts): boolean {
  const { protocol, port } = hosts.apiBaseUri;
  return url.protocol === protocol && hosts.isOwnHost(url) && (url.port === port || url.port === '80');
}

/** The in-app path of a page of the service; "/" when what stands there could lead elsewhere. */
export const inAppPathOf = (url: URL): string =>
  validateInAppPath(url.pathname + url.search + url.hash) ?? '/';
