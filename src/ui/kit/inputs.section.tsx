/*
 * Shows the text inputs empty, filled, overlong, disabled and with several lines. Most fields are
 * bound to a signal and can be typed in; the disabled samples with a fixed text take a plain
 * string. Fields on the same signal mirror each other.
 */
import { signal } from '@preact/signals';
import {
  AppTextInput,
  BareTextInput,
  FormTextInput,
  HomeSearchField,
  InputFrame,
  MultilineInputField,
  PasswordInput,
  VerificationCodeInput,
} from '../inputs/text-inputs.tsx';
import { longText, nothing, States } from './sample.tsx';

export const title = 'Text inputs';

/**
 * Shared by two fields with a limit of 8 and one without, so the unlimited one can hand the others
 * a longer text than they accept from typing.
 */
const name = signal('');
const long = signal(longText);
const amount = signal('35.5');
const note = signal('');
/**
 * Ends in a space, which belongs to the password.
 */
const password = signal('correct horse ');
/**
 * Three digits of six, to show a code half entered.
 */
const code = signal('123');
const query = signal('');

export default function Inputs() {
  return (
    <States>
      <InputFrame>
        <BareTextInput value={name} label="昵称" hint="昵称，最多 8 个字" maxLength={8} />
      </InputFrame>
      <InputFrame>
        <BareTextInput value={long} label="昵称" />
      </InputFrame>
      <InputFrame>
        <BareTextInput value="不能修改" label="昵称" disabled />
      </InputFrame>
      <PasswordInput value={password} label="密码" purpose="current" />
      <VerificationCodeInput value={code} />
      <VerificationCodeInput value="12" disabled />
      <AppTextInput value={name} label="标题" hint="例如：买胶带、给小白发精修" maxLength={8} />
      <AppTextInput value={amount} label="价格" keyboard="decimal" />
      <AppTextInput value={long} label="备注" />
      <AppTextInput value={note} label="备注" lines={3} hint="3 行，最多长到 5 行" />
      <AppTextInput value={long} label="备注" lines={3} disabled />
      <FormTextInput value={name} label="标题" hint="标题" />
      <FormTextInput value={note} label="简介" lines={2} hint="2 行，最多长到 5 行" />
      <MultilineInputField value={long} label="说明" lines={5} />
      <MultilineInputField value={note} label="说明" hint="补充说明" />
      <HomeSearchField value={query} onSubmit={nothing} />
    </States>
  );
}
