import forDarkGround from './tavlo-logo.svg';
import forLightGround from './tavlo-logo-dark.svg';

/** The app's name as it draws it. */
export function AppWordmark({ height, onDark = false }: { height: number; onDark?: boolean }) {
  return (
    <img
      src={onDark ? forDarkGround : forLightGround}
      alt="Tavlo"
      style={{ display: 'block', height: `${height}px`, aspectRatio: '308 / 100' }}
    />
  );
}
