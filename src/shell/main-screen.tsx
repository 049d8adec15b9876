import { useEffect } from 'preact/hooks';
import { OutlinedButton } from '../ui/buttons.tsx';
import type { AppController } from './startup/app-controller.ts';

export function MainScreen({ controller }: { controller: AppController }) {
  const { account } = controller.accounts;
  useEffect(() => void controller.accounts.refresh(), [controller]);
  return (
    <main data-testid="main-shell">
      <h1>{account.value?.displayName}</h1>
      <OutlinedButton label="退出登录" testId="sign-out" onTap={() => void controller.logout()} />
    </main>
  );
}
