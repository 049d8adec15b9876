import css from './brand-splash.module.css';
import appIcon from './tavlo-app.svg';
import { AppWordmark } from './wordmark.tsx';

/** Fills the screen while the app starts. */
export function BrandSplash() {
  return (
    <div class={css.splash} data-testid="brand-splash">
      <img class={css.icon} src={appIcon} alt="Tavlo" />
      <div class={css.name} aria-hidden="true">
        <AppWordmark height={40} />
      </div>
      <p class={css.slogan}>找到下一场创作的灵感</p>
    </div>
  );
}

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
