/*
 * Opens every kind of layer from a row of buttons and prints what it was closed with. The
 * functions that show a layer return a promise; `tell` waits for it and writes the result to
 * `answer`, which the section reads. Some layers open a further one from inside, so stacking can
 * be tried as well.
 */
import { signal } from '@preact/signals';
import { ActionPillButton, BlockButton, ChipWrap, FilledButton, TextButton } from '../inputs/buttons.tsx';
import {
  AgreementLinksText,
  DialogCard,
  showConfirmDialog,
  showDialog,
  showNoticeDialog,
} from '../layers/dialogs.tsx';
import { showImageSourceSheet } from '../layers/image-source-sheet.tsx';
import { pushPage } from '../layers/layers.tsx';
import { MenuDivider, MenuItem, showMenuRoute } from '../layers/menus.tsx';
import { showSnackMessage } from '../layers/messages.tsx';
import {
  SheetBody,
  SheetHeader,
  SheetParagraph,
  SheetTitle,
  showStyledBottomSheet,
} from '../layers/sheets.tsx';
import { icons } from '../look/icons.tsx';
import { longText, nothing } from './sample.tsx';

export const title = 'Sheets, dialogs, menus';

const answer = signal('–');
/**
 * `String` makes any result printable, so closing with `true` shows 'true' and a result of
 * `undefined` shows as that word. The old answer stays visible until the promise settles.
 */
const tell = async (result: Promise<unknown>) => {
  answer.value = String(await result);
};
/**
 * The row number makes the texts differ, which the long sheet relies on when it uses them as keys.
 */
const many = Array.from({ length: 30 }, (_, row) => `${row + 1}. ${longText}`);

/**
 * The dialog button puts a question on top of the open sheet, and its answer reaches the page
 * below while the sheet stays. `showQuestion` is defined further down, which works because it is
 * called on a tap, after the module has run.
 */
const showSheet = () =>
  showStyledBottomSheet((close) => (
    <>
      <SheetHeader title="分享" />
      <SheetParagraph text={longText} />
      <input placeholder="输入" style={{ margin: '12px 0' }} />
      <FilledButton label="Message" onTap={() => showSnackMessage('消息在面板之上')} />
      <TextButton label="Dialog" onTap={() => tell(showQuestion())} />
      <TextButton label="完成" onTap={() => close(true)} />
    </>
  ));
/**
 * Thirty long paragraphs test the scrolling, with the closing button handed over as `footer` and
 * not as part of the text.
 */
const showLongSheet = () =>
  showStyledBottomSheet((close) => (
    <SheetBody footer={<FilledButton label="完成" onTap={() => close(true)} />}>
      <SheetTitle text="很长的内容" />
      {many.map((text) => (
        <SheetParagraph key={text} text={text} />
      ))}
    </SheetBody>
  ));
const showQuestion = () =>
  showConfirmDialog({
    title: '修改识别码',
    message: '识别码改为 @tavlo？\n改完一个月内不能再改，原来的主页地址会自动跳转到新地址。',
    confirmLabel: '确定修改',
  });
/**
 * The two buttons close with different results: `true` for agreeing, no value for declining.
 */
const showCard = () =>
  showDialog((close) => (
    <DialogCard
      title="用户协议与隐私政策"
      mainButton={<BlockButton label="同意" onTap={() => close(true)} />}
      secondaryButton={<TextButton label="不同意" tone="muted" onTap={() => close()} />}
    >
      <AgreementLinksText
        lead="欢迎使用 Tavlo！使用前请阅读"
        tail="。我们会按协议处理你的账号信息和你上传的内容；相机、相册、通知等权限只在你用到相关功能时单独询问，可以拒绝。"
        termsTestId="terms"
        privacyTestId="privacy"
        onTerms={nothing}
        onPrivacy={nothing}
      />
    </DialogCard>
  ));
/**
 * The reverse order of layers: a page first, then a sheet above it.
 */
const showPage = () =>
  pushPage((close) => (
    <SheetBody footer={<FilledButton label="完成" onTap={() => close(true)} />}>
      <SheetTitle text="Page" />
      <TextButton label="Sheet" onTap={() => tell(showSheet())} />
    </SheetBody>
  ));
/**
 * The menu is anchored to its button, which is looked up at the moment of the tap. The selector
 * has to match the `testId` given in `Layers`; the `!` rests on that.
 */
const showMenu = () =>
  showMenuRoute(document.querySelector('[data-testid=menu-button]')!, (close) => (
    <>
      <MenuItem label="收支" icon={icons.document} onTap={() => close('money')} />
      <MenuItem label="导出 Excel" onTap={() => close('export')} />
      <MenuItem label="分享" />
      <MenuDivider />
      <MenuItem label="清空排单表" danger onTap={() => close('clear')} />
    </>
  ));

/**
 * Holds functions, so nothing opens before a tap. Those that need arguments are wrapped for the
 * same reason.
 */
const openers = {
  Sheet: showSheet,
  'Long sheet': showLongSheet,
  'Picture source': showImageSourceSheet,
  Question: showQuestion,
  Danger: () => showConfirmDialog({ message: longText, confirmLabel: '删除', danger: true }),
  Notice: () => showNoticeDialog(longText),
  'Long notice': () => showNoticeDialog(many.join('\n')),
  Card: showCard,
  Page: showPage,
};

/**
 * The Menu button stands outside the table because its test id differs from its label, while the
 * table uses one key for both.
 */
export default function Layers() {
  return (
    <>
      <p>Answer: {answer.value}</p>
      <ChipWrap>
        {Object.entries(openers).map(([label, open]) => (
          <ActionPillButton key={label} compact label={label} testId={label} onTap={() => tell(open())} />
        ))}
        <ActionPillButton compact label="Menu" testId="menu-button" onTap={() => tell(showMenu())} />
      </ChipWrap>
    </>
  );
}
