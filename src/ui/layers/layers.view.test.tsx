/*
 * Drives the layer stack in a real browser: views are drawn inside a LayerHost, pages, sheets,
 * dialogs and menus are opened over them, and clicks, keys and protocol commands then act on the
 * result. An opening call gives a promise that settles when its layer closes, so a test either
 * awaits the answer or marks the call with `void`. The tests share the one `layers` stack and must
 * hand it on empty. Closing takes time, as a closed layer can still be drawn while it leaves,
 * which is why many steps wait for a count, a focus or an animation before they go on.
 */
import { signal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { FilledButton } from '../inputs/buttons.tsx';
import { AppTextInput } from '../inputs/text-inputs.tsx';
import { FeaturePage } from '../pages/page-frames.tsx';
import { ScrollArea } from '../pages/scroll-area.tsx';
import { showView, tapTwice } from '../test-view.ts';
import { showConfirmDialog, showDialog, useUnsavedInput } from './dialogs.tsx';
import { layers } from './layer-stack.ts';
import {
  LayerHost,
  pushPage,
  ScreenContext,
  useBack,
  useIsSeen,
  useReturn,
  useScreenReturn,
} from './layers.tsx';
import { MenuItem, showMenuRoute } from './menus.tsx';
import { showSnackMessage } from './messages.tsx';
import { SheetBody, SheetHeader, showStyledBottomSheet } from './sheets.tsx';

const question = { title: '删除', message: '确定吗？', confirmLabel: '删除' };
const dialog = (name: string) => page.getByRole('dialog', { name });

// Returning the promise makes Vitest wait until the stack is really empty. With closeAll alone, a
// layer that is still leaving could be counted or hit by the next test.
afterEach(() => {
  layers.closeAll();
  return vi.waitUntil(() => layers.layers.length === 0);
});

// Each way of dismissing is used twice, first on the dialog and then on the sheet below it. With
// two layers open there are two areas beside them, so `last()` picks the one of the upper layer,
// and the point (5, 5) keeps the tap in its corner, clear of the panel.
test.each([
  ['back', () => void layers.back()],
  ['Escape', () => userEvent.keyboard('{Escape}')],
  [
    'a tap beside',
    () =>
      page
        .getByTestId('layer-beside')
        .last()
        .click({ position: { x: 5, y: 5 } }),
  ],
])('%s closes the top layer alone, and never means yes', async (_, dismiss) => {
  showView(<LayerHost>.</LayerHost>);
  const sheet = showStyledBottomSheet(() => <SheetHeader title="分享" />);
  const answer = showConfirmDialog(question);
  await expect.element(dialog('删除')).toBeVisible();
  await dismiss();
  // A dismissed confirmation answers false rather than undefined, so a caller can use the answer
  // as a plain boolean. The sheet below has no such answer and resolves to undefined.
  expect(await answer).toBe(false);
  await expect.element(dialog('分享')).toBeVisible();
  // The answer arrives before the dialog is sure to be off the stack. Without this wait the second
  // dismissal could meet the dialog again instead of the sheet.
  await vi.waitUntil(() => layers.layers.length === 1);
  await dismiss();
  expect(await sheet).toBeUndefined();
});

test('a sheet may ask before it lets typed text go', async () => {
  // Returning true tells the stack that the handler has dealt with the request, so the sheet stays
  // open. The tap beside and the close button both have to go through it, hence two calls.
  const asked = vi.fn(() => true);
  const Form = () => {
    useBack(asked);
    return <SheetHeader title="待办" />;
  };
  showView(<LayerHost>.</LayerHost>);
  void showStyledBottomSheet(() => <Form />);
  await page.getByTestId('layer-beside').click({ position: { x: 5, y: 5 } });
  await page.getByTestId('sheet-close').click();
  expect(asked).toHaveBeenCalledTimes(2);
  expect(layers.top).toBeDefined();
});

test.each([
  ['back from the screen', () => void layers.back()],
  ['a way to another screen', () => layers.closeAbove(undefined)],
])('a word that is still being composed counts at %s', async (_, leave) => {
  const text = signal('');
  showView(
    <LayerHost>
      <AppTextInput value={text} testId="input" />
    </LayerHost>,
  );
  await compose('input', '春日祭');
  // Nothing is awaited between leaving and the check, so the composed word has to reach the signal
  // within the call itself. A commit that came a frame later would fail here.
  leave();
  expect(text.value).toBe('春日祭');
});

test('a sheet that asks before typed text is lost knows of a word that is still being composed', async () => {
  const text = signal('');
  const Form = () => {
    // Undefined means that there is nothing to lose, and an object means that the user must be
    // asked. The signal is still empty while the word is being composed, so the word has to be
    // committed before this function is consulted, or the sheet would close without a question.
    useUnsavedInput(() => (text.value === '' ? undefined : {}));
    return <AppTextInput value={text} testId="input" />;
  };
  showView(<LayerHost>.</LayerHost>);
  void showStyledBottomSheet(() => <Form />);
  await compose('input', '买胶带');
  layers.back();
  await expect.element(page.getByTestId('drop-input')).toBeVisible();
  await page.getByRole('button', { name: '继续填写' }).click();
  // Declining to leave must also give the focus back to the field, so that typing can go on
  // without another tap.
  await expect.element(page.getByTestId('input')).toHaveFocus();
});

test.each([
  { saving: 'succeeds', isSaved: true },
  { saving: 'fails', isSaved: false },
])('who leaves while a form is being saved is told so, until the save $saving', async ({ isSaved }) => {
  const busy = signal(true);
  const Form = () => {
    // The form hands over its `busy` signal instead of a plain value, so the open question can
    // follow the save and go away by itself when that ends.
    useUnsavedInput(() => ({ busy }));
    return <p>买胶带</p>;
  };
  showView(<LayerHost>.</LayerHost>);
  // The real function is known only once the sheet has rendered. The wait for the form's text
  // below makes sure that it has replaced this empty one.
  let save = () => {};
  void showStyledBottomSheet((close) => {
    save = () => close();
    return <Form />;
  });
  await expect.element(page.getByText('买胶带')).toBeVisible();
  layers.back();
  await expect.element(page.getByText('正在保存，要现在离开吗？')).toBeVisible();
  // On success the sheet closes first and `busy` falls afterwards; on failure only `busy` falls.
  // The question has to vanish both times, but the form survives only the failure, which gives 0
  // or 1 matches.
  if (isSaved) save();
  busy.value = false;
  await expect.element(page.getByTestId('leave-save')).not.toBeInTheDocument();
  expect(page.getByText('买胶带').elements()).toHaveLength(isSaved ? 0 : 1);
  layers.closeAll();
});

/** Types as a Chinese keyboard does: the characters stand in the input and are not text yet. */
async function compose(testId: string, text: string): Promise<void> {
  // The click comes first because the composition goes to whichever field has the focus.
  await userEvent.click(page.getByTestId(testId));
  const end = text.length;
  // Sets a composition without committing it, which ordinary simulated typing cannot do. Equal
  // start and end put a bare caret behind the text: for 春日祭 both are 3.
  await cdp().send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
}

test('a notice that must be read ignores back and taps beside', async () => {
  showView(<LayerHost>.</LayerHost>);
  const read = showDialog((close) => <FilledButton label="知道了" onTap={() => close()} />, {
    dismissible: false,
  });
  await page.getByTestId('layer-beside').click({ position: { x: 5, y: 5 } });
  layers.back();
  // This click also proves the two attempts before it failed, since the button would be gone if
  // either had closed the notice.
  await page.getByRole('button', { name: '知道了' }).click();
  await read;
});

test('a dialog lies above everything in the screen, and the second tap on its answer does not reach that either', async () => {
  const behind = vi.fn();
  // The button fills the host and carries a z-index of its own, so a dialog that relied on
  // document order alone would end up beneath it.
  showView(
    <LayerHost>
      <button type="button" style="position: absolute; inset: 0; z-index: 9" onClick={behind}>
        .
      </button>
    </LayerHost>,
  );
  const answer = showConfirmDialog(question);
  // The first click answers and starts the closing; the second lands at the same spot while the
  // dialog is leaving. It must not fall through to the button behind.
  await page.getByRole('button', { name: question.confirmLabel }).dblClick();
  expect(await answer).toBe(true);
  expect(behind).not.toHaveBeenCalled();
});

// Binding the anchor element leaves a function that takes the render callback first, so the three
// kinds can be opened by the same call.
test.each([
  ['page', pushPage],
  ['sheet', showStyledBottomSheet],
  ['menu', showMenuRoute.bind(undefined, document.body)],
] as const)('the second tap on what closes a %s does not reach the form below', async (_, open) => {
  const behind = vi.fn();
  showView(
    <LayerHost>
      <button type="button" style="position: absolute; inset: 0" onClick={behind}>
        .
      </button>
    </LayerHost>,
  );
  // The button spans the full width from 200px below the top to 200px above the bottom, so the
  // fixed point (100, 300) used for the taps lies on it.
  const answer = open((close) => (
    <button type="button" style="position: fixed; inset: 200px 0" onClick={() => close()}>
      同意并继续
    </button>
  ));
  // A trial click does the waiting of a real one, until the button is visible, still and
  // reachable, but does not press it. The raw taps that follow have no such waiting.
  await page.getByRole('button', { name: '同意' }).click({ trial: true });
  await tapTwice([100, 300]);
  await answer;
  expect(behind).not.toHaveBeenCalled();
  // Swallowing the second tap must be temporary. Exactly one call shows that the earlier tap was
  // dropped, not delayed, and that the form works again.
  await page.getByRole('button', { name: '.' }).click();
  expect(behind).toHaveBeenCalledOnce();
});

test('a double tap opens one dialog and leaves it open', async () => {
  const answer = vi.fn();
  const ask = () => void showConfirmDialog(question).then(answer);
  showView(
    <LayerHost>
      <FilledButton label="删除作品" onTap={ask} />
    </LayerHost>,
  );
  // The second click could do harm in two ways: open another dialog, or count as a tap beside the
  // first and dismiss it. The stack length rules out the one and the uncalled `answer` the other.
  await page.getByRole('button').dblClick();
  await expect.element(dialog('删除')).toBeVisible();
  expect(layers.layers).toHaveLength(1);
  expect(answer).not.toHaveBeenCalled();
});

test('a field that is left leaves no caret in the page, and has its own again when the focus returns', async () => {
  const view = showView(
    <LayerHost>
      <input aria-label="名称" />
      <FilledButton label="保存" onTap={() => {}} />
    </LayerHost>,
  );
  const field = view.querySelector('input')!;
  field.focus();
  // The arrow leaves the caret between b and c before Tab moves on. Typing d after the return
  // gives "abdc", so the caret's place must be kept although the selection was cleared meanwhile.
  await userEvent.keyboard('abc{ArrowLeft}{Tab}');
  expect(getSelection()!.type).toBe('None');
  field.focus();
  await userEvent.keyboard('d');
  expect(field.value).toBe('abdc');
});

test('the focus moves into a layer and back to the button that opened it', async () => {
  const open = () =>
    void showStyledBottomSheet((close) => (
      <>
        <input aria-label="名称" autofocus />
        <FilledButton label="询问" onTap={() => void showConfirmDialog(question).then(() => close())} />
      </>
    ));
  showView(
    <LayerHost>
      <FilledButton label="新建" onTap={open} />
    </LayerHost>,
  );
  const opener = page.getByRole('button', { name: '新建' });
  opener.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // The opener sits in an inert part while the sheet is open, so Tab cannot wander back to it.
  expect(opener.element().closest('[inert]')).not.toBeNull();
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(dialog('删除')).toHaveFocus();
  // Either answer closes the sheet too, because `then` ignores the value. The focus therefore has
  // to find its way back through two closing layers to the first button.
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  await expect.element(opener).toHaveFocus();
});

test.each([
  ['its field', () => <input aria-label="名称" autofocus />, 'INPUT'],
  ['nothing behind it', () => '.', 'BODY'],
])('keys that come before the frame of a new layer reach %s', async (_, content, focused) => {
  showView(
    <LayerHost>
      <FilledButton label="新建" onTap={() => void showStyledBottomSheet(content)} />
    </LayerHost>,
  );
  const opener = page.getByRole('button', { name: '新建' }).element() as HTMLElement;
  opener.focus();
  // Mutation observers report in a microtask, before the browser draws its next frame. The check
  // thus sees the focus at the moment the layer enters the document. Even a layer with nothing to
  // focus must have taken it off the opener by then, or a quick Enter would press that button
  // again.
  const opened = new Promise((resolve) => {
    new MutationObserver(resolve).observe(document.body, { childList: true, subtree: true });
  });
  opener.click();
  await opened;
  expect(document.activeElement?.tagName).toBe(focused);
});

test.each(['图', '更多'])(
  'a page that took the focus while it opened has it back later: %s',
  async (place) => {
    const Viewer = () => {
      const picture = useRef<HTMLButtonElement>(null);
      // The page takes the focus itself while it is being mounted, so the stack must respect that
      // choice and not move the focus elsewhere.
      useLayoutEffect(() => picture.current!.focus(), []);
      return (
        <>
          <button ref={picture} type="button">
            图
          </button>
          <button type="button">更多</button>
        </>
      );
    };
    showView(<LayerHost>.</LayerHost>);
    void pushPage(() => <Viewer />);
    await expect.element(page.getByRole('button', { name: '图' })).toHaveFocus();
    const opener = page.getByRole('button', { name: place });
    // In one case this is the element the page chose, in the other one chosen later. What counts
    // is where the focus was when the dialog opened.
    opener.element().focus();
    void showConfirmDialog(question);
    await expect.element(dialog('删除')).toHaveFocus();
    layers.back();
    await expect.element(opener).toHaveFocus();
  },
);

test('a button that can be used again only after its page has closed gets the focus back too', async () => {
  const isBusy = signal(false);
  const crop = async () => {
    isBusy.value = true;
    await pushPage(() => '裁剪');
    await vi.waitUntil(() => document.activeElement?.matches('[tabindex="-1"]'));
    isBusy.value = false;
  };
  const Tool = () => <FilledButton label="裁剪" onTap={isBusy.value ? undefined : () => void crop()} />;
  showView(
    <LayerHost>
      <Tool />
    </LayerHost>,
  );
  const tool = page.getByRole('button', { name: '裁剪' });
  await tool.click();
  await vi.waitUntil(() => layers.layers.length === 1);
  await userEvent.keyboard('{Escape}');
  await expect.element(tool).toHaveFocus();
});

test('what a page covers can no longer take the focus, is hidden, and has both again once that has closed', async () => {
  showView(
    <LayerHost>
      <input aria-label="备注" />
    </LayerHost>,
  );
  const field = page.getByLabelText('备注').element() as HTMLInputElement;
  // `visibilityProperty` makes the check respect CSS `visibility`, which it otherwise ignores.
  const isVisible = () => field.checkVisibility({ visibilityProperty: true });
  field.focus();
  void pushPage(() => <button type="button">下一步</button>);
  const next = page.getByRole('button', { name: '下一步' });
  await expect.element(next).toBeVisible();
  next.element().focus();
  // The page still slides in.
  field.focus();
  await expect.element(next).toHaveFocus();
  await vi.waitFor(() => expect(isVisible()).toBe(false));
  layers.closeAll();
  await expect.element(field).toHaveFocus();
  expect(isVisible()).toBe(true);
});

test('a layer that has just opened scrolls by keys before anything in it is chosen', async () => {
  showView(<LayerHost>.</LayerHost>);
  const list = (
    <ScrollArea testId="list">
      <button type="button" style={{ height: '3000px' }}>
        作品
      </button>
    </ScrollArea>
  );
  void pushPage((close) => (
    <FeaturePage title="通知" onBack={close}>
      {list}
    </FeaturePage>
  ));
  // The focus rests on the page's region, not on a control, and PageDown must still reach the
  // scroll area inside it.
  await expect.element(page.getByRole('region', { name: '通知' })).toHaveFocus();
  await userEvent.keyboard('{PageDown}');
  await vi.waitUntil(() => page.getByTestId('list').element().scrollTop > 0);
});

test('a view knows whether it is seen: not behind a screen or page, nor in a hidden app', async () => {
  const isInFront = signal(true);
  const seen: Record<string, boolean> = {};
  const View = ({ name }: { name: string }) => {
    // Keeps the value from each view's latest draw. A view that has been removed leaves its last
    // entry behind.
    seen[name] = useIsSeen();
    return null;
  };
  const Screen = () => (
    <ScreenContext.Provider value={{ isInFront: isInFront.value }}>
      <View name="screen" />
    </ScreenContext.Provider>
  );
  // `toEqual` treats an undefined property like a missing one, so `page` may be left out.
  const sees = (screen: boolean, page?: boolean) => vi.waitFor(() => expect(seen).toEqual({ screen, page }));
  showView(
    <LayerHost>
      <Screen />
    </LayerHost>,
  );
  await vi.waitFor(() => expect(seen).toEqual({ screen: true }));
  void pushPage(() => <View name="page" />);
  await sees(false, true);
  // A dialog leaves its surroundings in view, so unlike a page it does not make the view below
  // unseen.
  void showDialog(() => '提示');
  await sees(false, true);
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  // The stub changes the value silently; the event is what tells the views to read it again.
  document.dispatchEvent(new Event('visibilitychange'));
  await sees(false, false);
  vi.restoreAllMocks();
  document.dispatchEvent(new Event('visibilitychange'));
  await sees(false, true);
  layers.closeAll();
  // The page's entry stays true because its view goes away without being drawn as unseen.
  await sees(true, true);
  isInFront.value = false;
  await sees(false, true);
});

test('a view hears when the user is back: once it is seen, and at most every five seconds', async () => {
  // Only the timeouts are faked. Animation frames stay real, because `settle` needs them to let
  // drawing and effects finish.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => void vi.runOnlyPendingTimers().useRealTimers().restoreAllMocks());
  // The clock and the timers have to advance together, or code that compares times would disagree
  // with the timeouts it has set.
  const pass = (ms: number) => {
    now += ms;
    vi.advanceTimersByTime(ms);
  };
  const returned: string[] = [];
  const View = ({ name }: { name: string }) => {
    useReturn(() => returned.push(name));
    useScreenReturn(() => returned.push(`screen of ${name}`));
    return null;
  };
  // Empties the list with each reading, so every check covers only what came since the last one.
  // Sorting makes the order of the calls irrelevant.
  const heard = () => returned.splice(0).sort();
  const leaveAndReturn = () => document.dispatchEvent(new Event('visibilitychange'));
  const settle = async () => {
    for (const _ of [1, 2]) await new Promise(requestAnimationFrame);
    pass(1);
  };
  showView(
    <LayerHost>
      <View name="list" />
    </LayerHost>,
  );
  await settle();
  leaveAndReturn();
  expect(heard()).toEqual(['list', 'screen of list']);
  // A return within the five seconds is put off, not lost: nothing after 4999 ms, and one call for
  // each listener when the last millisecond passes.
  leaveAndReturn();
  pass(4999);
  expect(heard()).toEqual([]);
  pass(1);
  expect(heard()).toEqual(['list', 'screen of list']);

  void pushPage(() => <View name="page" />);
  await settle();
  pass(5000);
  leaveAndReturn();
  // The list lies under the page and is not told yet, while its screen listener is, since a page
  // above does not count for that one. Closing the page then delivers only the call still owed to
  // the list.
  expect(heard()).toEqual(['page', 'screen of list', 'screen of page']);
  layers.closeAll();
  await settle();
  expect(heard()).toEqual(['list']);
});

test('a page keeps its drawing while layers open and close above it', async () => {
  const draw = vi.fn(() => <p>作品</p>);
  const Works = () => draw();
  showView(<LayerHost>.</LayerHost>);
  void pushPage(() => <Works />);
  await expect.element(page.getByText('作品')).toBeVisible();
  const answer = showConfirmDialog(question);
  await page.getByRole('button', { name: '取消' }).click();
  await answer;
  // Waits for the dialog to leave the stack, so that a redraw caused by its removal would be
  // counted as well.
  await vi.waitUntil(() => layers.layers.length === 1);
  expect(draw).toHaveBeenCalledOnce();
});

test('a message lies above an open sheet and lets taps through', async () => {
  showView(<LayerHost>.</LayerHost>);
  void showStyledBottomSheet(() => <div style={{ height: '600px' }}>面板</div>);
  await expect.element(page.getByText('面板')).toBeVisible();
  showSnackMessage('已保存');
  const message = page.getByTestId('snack-message');
  await expect.element(message).toBeVisible();
  const text = message.element() as HTMLElement;
  const { x, y } = text.getBoundingClientRect();
  // `elementFromPoint` skips elements that take no pointer events, so this shows that taps pass
  // through. Switching the events on and asking at the same point then shows that the message
  // really lies on top, not behind the sheet.
  expect(text.contains(document.elementFromPoint(x + 20, y + 20))).toBe(false);
  text.parentElement!.style.pointerEvents = 'auto';
  expect(document.elementFromPoint(x + 20, y + 20)).toBe(text);
});

test('a long sheet stays on the screen, and its footer in sight', async () => {
  showView(<LayerHost>.</LayerHost>);
  void showStyledBottomSheet(
    (close) => (
      <SheetBody footer={<FilledButton label="完成" onTap={() => close()} />}>
        <div style={{ height: '3000px' }} />
      </SheetBody>
    ),
    { label: '很长' },
  );
  const sheet = dialog('很长');
  await expect.element(sheet).toBeVisible();
  // The measured box includes the sheet's movement, so it means something only after the
  // animations have ended.
  await vi.waitUntil(() => sheet.element().getAnimations().length === 0);
  expect(sheet.element().getBoundingClientRect().top).toBeGreaterThan(0);
  const footer = page.getByRole('button', { name: '完成' }).element().getBoundingClientRect();
  expect(footer.bottom).toBeLessThan(innerHeight);
});

test('a sheet ends above the on-screen keyboard, and nothing moves under it', async () => {
  // Stands in for the browser's visual viewport, as no real keyboard opens here. Lowering `height`
  // and sending `resize` is what the layers see when one appears.
  const seen = Object.assign(new EventTarget(), { height: innerHeight, offsetTop: 0, scale: 1 });
  vi.stubGlobal('visualViewport', seen);
  onTestFinished(() => void vi.unstubAllGlobals());
  showView(
    <div style={{ position: 'fixed', inset: 0 }}>
      <LayerHost>
        <p style={{ position: 'absolute', bottom: '0px' }}>卡片</p>
      </LayerHost>
    </div>,
  );
  // Sixty rows make the sheet too tall for the remaining space, so it has to shrink and not merely
  // move up. In a window 800px high it must end at 500 with its top still on the screen.
  void showStyledBottomSheet(() => <textarea autofocus rows={60} />);
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  seen.height = innerHeight - 300;
  seen.dispatchEvent(new Event('resize'));
  const sheet = page.getByRole('dialog').element();
  await vi.waitUntil(() => sheet.getAnimations().length === 0);
  const { top, bottom } = sheet.getBoundingClientRect();
  expect([top > 0, bottom]).toEqual([true, innerHeight - 300]);
  // The card hangs from the bottom of the host, so it would move if the keyboard made the host
  // itself shorter.
  expect(page.getByText('卡片').element().getBoundingClientRect().bottom).toBe(innerHeight);
});

test('a menu hangs from its button, inside the screen, and works with the arrow keys', async () => {
  showView(
    <LayerHost>
      <button type="button" style={{ position: 'absolute', right: '0px', bottom: '0px' }}>
        更多
      </button>
    </LayerHost>,
  );
  const button = page.getByRole('button', { name: '更多' }).element();
  const choice = showMenuRoute(button, (close) => (
    <>
      {['收支', '价位', '导出'].map((label) => (
        <MenuItem key={label} label={label} onTap={() => close(label)} />
      ))}
      <MenuItem label="归档" />
    </>
  ));
  await expect.element(page.getByRole('menuitem', { name: '收支' })).toHaveFocus();
  const menu = page.getByRole('menu').element().getBoundingClientRect();
  // The button sits in the lower right corner with no room below it, so the menu must stand on top
  // of it. The 4 is the margin kept to the screen's edge.
  expect(menu.bottom).toBeLessThanOrEqual(button.getBoundingClientRect().top);
  expect(menu.right).toBeLessThanOrEqual(innerWidth - 4);
  // From 收支 the keys go to 价位, back to 收支, and then round to the end. That is 导出, because 归档 has
  // no action and is skipped.
  await userEvent.keyboard('{ArrowDown}{ArrowUp}{ArrowUp}{Enter}');
  expect(await choice).toBe('导出');
});

test('the screen does not shift when something comes into view while a sheet leaves', async () => {
  const screen = showView(
    <LayerHost>
      <p style={{ position: 'absolute', bottom: '0px' }}>密码不正确</p>
    </LayerHost>,
  );
  void showStyledBottomSheet(() => <div style={{ height: '300px' }}>协议</div>);
  await expect.element(page.getByText('协议')).toBeVisible();
  layers.closeAll();
  // A translation shows that the sheet is on its way out but still in the document, the only time
  // when its overhang could make the screen scrollable.
  await vi.waitUntil(() => getComputedStyle(page.getByRole('dialog').element()).translate !== 'none');
  const text = page.getByText('密码不正确').element();
  const before = text.getBoundingClientRect().top;
  // Scrolling into view also moves boxes that hide their overflow, so it would expose scrollable
  // space that the user cannot see.
  text.scrollIntoView({ block: 'start' });
  expect(text.getBoundingClientRect().top).toBe(before);
  expect(screen.scrollTop).toBe(0);
});
