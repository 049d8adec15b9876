/*
 * Lays out the button family for checking by eye: plain, busy, toned, compact, with overlong
 * labels, and with or without `onTap`. Nearly all samples take the shared `nothing` handler. The
 * exception is the first one, which runs through a real busy period by way of `busy` and `wait`.
 */
import { signal } from '@preact/signals';
import {
  ActionPillButton,
  BlockButton,
  ChipWrap,
  FilledButton,
  OutlinedButton,
  PillPrimaryButton,
  RoundSymbolButton,
  TextButton,
  TextLinkButton,
  TopIconButton,
} from '../inputs/buttons.tsx';
import { icons } from '../look/icons.tsx';
import { longText, nothing, States } from './sample.tsx';

/**
 * Used as link text and heading. The section's address comes from the file name instead, so this
 * wording can change without breaking `#buttons`.
 */
export const title = 'Buttons';

/**
 * Lives outside the component, so the timer in `wait` can still write to it when the section is no
 * longer on the page.
 */
const busy = signal(false);
/**
 * Plays a request of 1.5 seconds: the button turns busy at once and is released by the timer.
 */
const wait = () => {
  busy.value = true;
  setTimeout(() => {
    busy.value = false;
  }, 1500);
};

/**
 * Reading `busy.value` here subscribes the component, so both changes made by `wait` render it
 * again. The second sample has a constant `busy` and keeps that look for as long as the page is
 * open.
 */
export default function Buttons() {
  return (
    <States>
      <PillPrimaryButton label="登录" busy={busy.value} onTap={wait} />
      <PillPrimaryButton label="登录" busy />
      <PillPrimaryButton label="登录" />
      <FilledButton label="保存" onTap={nothing} />
      <FilledButton label={longText} onTap={nothing} />
      <BlockButton label="同意" onTap={nothing} />
      <BlockButton label="同意" busy onTap={nothing} />
      <OutlinedButton label="取消" onTap={nothing} />
      <OutlinedButton label="取消" />
      <TextButton label="暂不" onTap={nothing} />
      <TextButton label="不同意" tone="muted" onTap={nothing} />
      <TextButton label="不同意" tone="muted" />
      <ChipWrap>
        <ActionPillButton label="新建" primary icon={icons.add} onTap={nothing} />
        <ActionPillButton label="编辑" onTap={nothing} />
        <ActionPillButton label="删除" danger onTap={nothing} />
        <ActionPillButton label="新建" primary busy onTap={nothing} />
        <ActionPillButton label="编辑" />
      </ChipWrap>
      <ChipWrap>
        <ActionPillButton compact label="复制链接" primary icon={icons.copy} onTap={nothing} />
        <ActionPillButton compact label="重置链接" onTap={nothing} />
        <ActionPillButton compact label="停用订阅" danger onTap={nothing} />
        <ActionPillButton compact label={longText} onTap={nothing} />
      </ChipWrap>
      <ActionPillButton label="导出 Excel" fillWidth onTap={nothing} />
      <ChipWrap>
        <TextLinkButton label="忘记密码？" onTap={nothing} />
        <TextLinkButton label="注册" size={15} weight={800} onTap={nothing} />
        <TextLinkButton label="重新发送" />
      </ChipWrap>
      <ChipWrap>
        <TopIconButton icon={icons.back} label="返回" onTap={nothing} />
        <TopIconButton icon={icons.scan} label="扫一扫" onTap={nothing} />
        <TopIconButton icon={icons.more} filled label="更多" onTap={nothing} />
        <TopIconButton icon={icons.share} label="分享" />
        <RoundSymbolButton symbol="−" label="缩小" onTap={nothing} />
        <RoundSymbolButton symbol="+" label="放大" onTap={nothing} />
        <RoundSymbolButton symbol="+" label="放大" />
      </ChipWrap>
    </States>
  );
}
