/*
 * Shows the wordmark on the page's own ground and, with the pitch, on a dark one. The splash gets
 * a positioned box of fixed height to stay within.
 */
import { AuthPitch, BrandSplash } from '../look/brand-splash.tsx';
import { AppWordmark } from '../look/wordmark.tsx';
import { States } from './sample.tsx';

export const title = 'Brand';

const dark = { display: 'grid', gap: '16px', padding: '16px', background: 'var(--night)' };

export default function Brand() {
  return (
    <States>
      <AppWordmark height={40} />
      <div style={dark}>
        <AppWordmark height={23} onDark />
        <AuthPitch />
      </div>
      <div style={{ position: 'relative', height: '640px' }}>
        <BrandSplash />
      </div>
    </States>
  );
}
