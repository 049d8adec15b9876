/*
 * Runs the text inputs in a real browser, where DevTools protocol commands play the part of an
 * input method that typed keys cannot imitate. A test usually renders one field bound to `text`,
 * types, composes or pastes into it, then compares what the field shows with what its owner was
 * told. `beforeEach` makes a new signal, so no text passes from one test to the next. Results that
 * come with a later render are polled; the others are checked at once.
 */
import { type Signal, signal } from '@preact/signals';
import { useState } from 'preact/hooks';
import { beforeEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { MessageHost } from '../layers/messages.tsx';
import { showView } from '../test-view.ts';
import { AppTextInput, PasswordInput, VerificationCodeInput } from './text-inputs.tsx';

/** What a Chinese keyboard does: letters in the input that are not text yet, then the characters. */
const compose = (letters: string) =>
  cdp().send('Input.imeSetComposition', {
    text: letters,
    selectionStart: letters.length,
    selectionEnd: letters.length,
  });
/**
 * Ends a running composition by putting this text in place of its letters. With no composition
 * running, the whole text arrives in one insertion, without key presses.
 */
const commit = (text: string) => cdp().send('Input.insertText', { text });

const input = () => page.getByTestId('input').element() as HTMLInputElement;
let text: Signal<string>;
beforeEach(() => {
  text = signal('');
});

test('text being composed is neither reported nor cut, and what the owner sets waits for its end', async () => {
  const onInput = vi.fn((next: string) => {
    text.value = next;
  });
  showView(<AppTextInput value={text} onInput={onInput} maxLength={3} testId="input" />);
  await userEvent.click(input());
  await compose('xiao bai');
  text.value = '新';
  // Leaves a frame for the owner's '新' to be rendered. Without the wait, the next check could pass
  // before anything had tried to overwrite the letters.
  await new Promise(requestAnimationFrame);
  expect(input().value).toBe('xiao bai');
  expect(onInput).not.toHaveBeenCalled();
  await commit('小白🎉');
  // The emoji takes two UTF-16 units, so this text has a `length` of 4 and yet passes a limit of 3
  // uncut. One call in total also shows that the letters before it were never reported.
  expect(onInput.mock.calls).toEqual([['小白🎉']]);
  // The field is full now, so a second composition may run but must leave nothing behind.
  await compose('bu yao');
  await commit('不要');
  expect([input().value, text.value]).toEqual(['小白🎉', '小白🎉']);
});

const showShortInput = () =>
  showView(
    <>
      <AppTextInput value={text} maxLength={4} testId="input" />
      <MessageHost />
    </>,
  );

test('pasted text that does not fit is cut, and the user hears of it; typing beyond the limit says nothing', async () => {
  showShortInput();
  await userEvent.click(input());
  const say = page.getByText('最多 4 个字');
  await userEvent.keyboard('abcde');
  expect([text.value, say.query()]).toEqual(['abcd', null]);
  // Cutting puts 'abcd' on the clipboard and empties the field. The first paste then fits exactly
  // and stays silent; the second would make eight characters, so it is cut back to four and the
  // message appears.
  input().select();
  await userEvent.cut();
  await userEvent.paste();
  expect([text.value, say.query()]).toEqual(['abcd', null]);
  await userEvent.paste();
  expect(text.value).toBe('abcd');
  await expect.element(say).toBeVisible();
});

/**
 * Fourteen characters, of which a limit of 4 leaves '周六下午'.
 */
const sentence = '周六下午两点，定金已付300';
test.each([
  ['that the keyboard kept of the clipboard', () => commit(sentence)],
  ['that was dictated', () => compose(sentence).then(() => commit(sentence))],
])('the same is said of text %s', async (_, enter) => {
  showShortInput();
  await userEvent.click(input());
  await enter();
  expect(text.value).toBe('周六下午');
  await expect.element(page.getByText('最多 4 个字')).toBeVisible();
});

test('the caret stays where the user types, also when the owner keeps another text', async () => {
  // An owner that refuses '@', so the value it hands back differs from what was typed.
  function Handle() {
    const [handle, setHandle] = useState('abcd');
    return (
      <AppTextInput value={handle} onInput={(next) => setHandle(next.replace('@', ''))} testId="input" />
    );
  }
  showView(<Handle />);
  await userEvent.click(input());
  input().setSelectionRange(2, 2);
  // From 'ab|cd', 'x' gives 'abx|cd', '@' is taken out again, and 'y' gives 'abxy|cd'. Had the
  // caret jumped to the end at the correction, 'y' would land after 'd'.
  await userEvent.keyboard('x@y');
  await vi.waitFor(() => expect(input().value).toBe('abxycd'));
  expect(input().selectionStart).toBe(4);
});

test('the action key hands over the text, but not while it belongs to the keyboard', async () => {
  const onSubmit = vi.fn();
  showView(<AppTextInput value={text} onSubmit={onSubmit} testId="input" />);
  await userEvent.click(input());
  await compose('ni');
  // The Enter that confirms a candidate also arrives as a keydown; `isComposing` is what tells it
  // from the Enter that submits.
  input().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }));
  expect(onSubmit).not.toHaveBeenCalled();
  await commit('你');
  await userEvent.keyboard('{Enter}');
  expect(onSubmit).toHaveBeenCalledExactlyOnceWith('你');
});

test('a password is taken as typed, however long, and the eye leaves focus and caret alone', async () => {
  showView(<PasswordInput value={text} purpose="new" testId="input" />);
  // 142 characters with a space at both ends, so trimming or a length limit would show.
  const long = ` ${'p'.repeat(140)} `;
  await userEvent.click(input());
  await commit(long);
  expect(text.value).toBe(long);
  input().setSelectionRange(3, 3);
  await userEvent.click(page.getByRole('button', { name: '显示密码' }));
  // Waits for the button's new name, so that the checks below see the field after the switch.
  await expect.element(page.getByRole('button', { name: '隐藏密码' })).toBeVisible();
  expect([input().type, input().spellcheck, input().value]).toEqual(['text', false, long]);
  expect(input().getAttribute('autocorrect')).toBe('off');
  expect([document.activeElement, input().selectionStart]).toEqual([input(), 3]);
});

test('a code takes six digits, however they are written', async () => {
  showView(<VerificationCodeInput value={text} testId="input" />);
  await userEvent.click(page.getByTestId('input'));
  // Words and spaces are dropped and the full-width '３' becomes '3'. Of 'a5678' below, 5 and 6
  // then fill the six places and the rest is ignored.
  await commit('验证码 12３ 4');
  expect(text.value).toBe('1234');
  await userEvent.keyboard('a5678');
  expect(text.value).toBe('123456');
});

test('a field that the browser empties when it takes the page from its memory shows its text again', async () => {
  text.value = '120';
  showView(
    <>
      <AppTextInput value={text} keyboard="decimal" testId="input" />
      <PasswordInput value="abc" purpose="current" testId="password" />
    </>,
  );
  const fields = [input(), page.getByTestId('password').element() as HTMLInputElement];
  const shown = () => fields.map(({ value }) => value);
  await expect.poll(shown).toEqual(['120', 'abc']);
  // An iPhone does it in a task of its own, which it has queued before the event.
  const emptied = new Promise<void>((done) => {
    setTimeout(() => {
      for (const field of fields) field.value = '';
      done();
    });
  });
  // The listeners run inside this call, before the timer above empties the fields, so a value
  // written back at once would be lost again.
  window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
  // Polling before this point would succeed on the old values that are still in the fields.
  await emptied;
  await expect.poll(shown).toEqual(['120', 'abc']);
});
