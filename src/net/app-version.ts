/** The app's own version, as the service and the update check know it. */
export const appVersion = '1.01.11';

const appToken = `TavloApp/${appVersion} (android)`;

/** The user agent with the app's token at its end, once. */
export function appendAppUserAgent(userAgent: string | undefined): string {
  const text = (userAgent ?? '').trim();
  if (text.includes('TavloApp/')) return text;
  return text ? `${text} ${appToken}` : appToken;
}

/** Told to the service with each request that makes a session. */
export const signInDeviceFields = {
  platform: 'android',
  app_version: appVersion,
  device_type: 'phone',
  device_name: 'Android',
} as const;
