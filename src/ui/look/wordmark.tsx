import logo from './tavlo-logo.svg?raw';

/** The app's name as a logo. It is part of the code, and so shows sooner than a picture from a file. */
export function AppWordmark({ height, onDark = false }: { height: number; onDark?: boolean }) {
  return (
    <span
      role="img"
      aria-label="Tavlo"
      style={{
        display: 'grid',
        height: `${height}px`,
        aspectRatio: '308 / 100',
        color: onDark ? 'white' : 'var(--ink)',
      }}
      dangerouslySetInnerHTML={{ __html: logo }}
    />
  );
}
