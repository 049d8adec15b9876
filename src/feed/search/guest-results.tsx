import type { ComponentChildren } from 'preact';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import css from './guest-results.module.css';

/** Fades out the last works for guests, when there are more after signing in. */
export const GuestResultsFade = ({ isOn, children }: { isOn: boolean; children: ComponentChildren }) => (
  <div class={isOn ? css.fade : undefined} data-testid={isOn ? 'search-guest-fade' : undefined}>
    {children}
  </div>
);

/** Lies over the end of the faded works. */
export const GuestMoreCard = ({ onSignIn }: { onSignIn: () => void }) => (
  <div class={css.more} data-testid="search-guest-more">
    <p class={css.text}>登录后可以查看更多结果</p>
    <Pressable class={css.signIn!} testId="search-guest-login" onTap={onSignIn}>
      登录查看更多
    </Pressable>
  </div>
);
