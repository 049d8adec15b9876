import css from './brand-splash.module.css';
import appIcon from './tavlo-app.svg?raw';
import logo from './tavlo-logo.svg?raw';

/** Fills the screen while the app starts. Its pictures are part of the page: from a file they would come later. */
export const BrandSplash = () => (
  <div
    class="brand-splash"
    role="img"
    aria-label="Tavlo"
    data-testid="brand-splash"
    dangerouslySetInnerHTML={{ __html: appIcon + logo }}
  />
);

/** The greeting of the page for signed-out users, on a dark ground. */
export function AuthPitch() {
  return (
    <p class={css.pitch} data-testid="auth-pitch">
      找到下一场
      <br />
      <span class={css.pink}>创作</span>的灵感
    </p>
  );
}
