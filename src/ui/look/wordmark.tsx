import { useState } from 'preact/hooks';
import { appTextStyle } from './text-styles.ts';

/** The address of a file that comes with the app, such as "tavlo-app-192.png". */
export const assetUrl = (name: string) => `${import.meta.env.BASE_URL}assets/${name}`;

/** The app's name as it draws it; plain text when the drawing cannot be loaded. */
export function AppWordmark({ height, onDark = false }: { height: number; onDark?: boolean }) {
  const [failed, setFailed] = useState(false);
  if (failed) {
    const colour = onDark ? 'white' : 'var(--ink)';
    return <span style={appTextStyle({ size: 0.6 * height, weight: 900, colour })}>Tavlo</span>;
  }
  return (
    <img
      src={assetUrl(onDark ? 'tavlo-logo.svg' : 'tavlo-logo-dark.svg')}
      alt="Tavlo"
      style={{ display: 'block', height: `${height}px`, aspectRatio: '308 / 100' }}
      onError={() => setFailed(true)}
    />
  );
}
