/*
 * Stands between the settings view and the shared NavLayoutState: it adds the error text, the
 * message after a save and the call that tells the owner. The layout itself stays in
 * NavLayoutState, so both saves pass through #change and nothing is copied here.
 */
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { NavLayoutState } from './nav-layout-state.ts';

/** The settings of the navigation bar: one change at a time. */
export class NavSettingsState extends ScreenState {
  readonly #navLayout: NavLayoutState;
  readonly #onChanged: () => void;

  constructor(navLayout: NavLayoutState, onChanged: () => void) {
    super();
    this.#navLayout = navLayout;
    this.#onChanged = onChanged;
  }

  async load(): Promise<void> {
    // A layout that was read before is used as it is, without a request and without calling
    // #onChanged.
    if (this.#navLayout.layout.peek()) return;
    this.showError('');
    await this.#navLayout.load();
    // The screen may have been left during the request; then neither an error nor the callback is
    // wanted.
    if (!this.isShown) return;
    if (!this.#navLayout.layout.peek()) this.showError('导航设置没有读到，请稍后再试。');
    this.#onChanged();
  }

  putIntoSlot(index: number, id: string): Promise<void> {
    return this.#change(() => this.#navLayout.putIntoSlot(index, id), '导航栏已更新');
  }

  resetSlots(): Promise<void> {
    return this.#change(() => this.#navLayout.resetSlots(), '已恢复默认');
  }

  async #change(save: () => Promise<boolean>, message: string): Promise<void> {
    // Stays false if run() ends before save() has answered, so a save that didn't get through is
    // never announced as a change.
    let isChanged = false;
    const isDone = await this.run(async () => {
      isChanged = await save();
    });
    if (!isDone || !isChanged) return;
    this.#onChanged();
    showSnackMessage(message);
  }
}
