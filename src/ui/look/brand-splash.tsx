import css from './brand-splash.module.css';

/** Fills the screen while the app starts. Its style draws all of it, so that it is there before the app is. */
export const BrandSplash = () => (
  <div class={css.splash} role="img" aria-label="Tavlo" data-testid="brand-splash" />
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
