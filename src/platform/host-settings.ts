/** What the host writes into the start page. */
export interface HostSettings {
  /** The service's www address. */
  readonly service: string;
  /** Where the host takes the app's requests; empty for the page's own origin. */
  readonly relay: string;
  /** The origin under which the host has the service's web pages. */
  readonly pages: string;
  readonly testRun?: boolean;
}

export function readHostSettings(): HostSettings {
  const text = document.getElementById('tavlo-host')?.textContent ?? '';
  return JSON.parse(text) as HostSettings;
}
