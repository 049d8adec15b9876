/*
 * Shows the sheet for one block: its title, notices, the form for its type and the buttons below.
 * `BlockEditor` looks the block up once, and `OpenBlock` makes a `BlockEditorState` from it, which
 * the form and the buttons share. What is typed goes through that state to the editor, so the
 * sheet has nothing to save when it closes. Once another phone has deleted the block, the sheet
 * stays open with the words, and the copy button makes a new block from them.
 */
import type { FunctionComponent } from 'preact';
import { useState } from 'preact/hooks';
import { useScreenState } from '../../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../../ui/inputs/buttons.tsx';
import { showConfirmDialog } from '../../../ui/layers/dialogs.tsx';
import { NoticeBanner } from '../../../ui/layers/messages.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { icons } from '../../../ui/look/icons.tsx';
import { MemberBadge } from '../../../ui/pages/cards.tsx';
import { byBlockType } from '../../model/block-type.ts';
import type { CardEditorState } from '../card-editor-state.ts';
import type { EditorCardBlock } from '../editor-data.ts';
import { SheetScroller } from '../sheets/editor-sheet.tsx';
import { BlockEditorState } from './block-editor-state.ts';
import css from './block-forms.module.css';
import type { BlockFormProps } from './fields.tsx';
import { ImageForm, SplitImageForm } from './image-forms.tsx';
import { LinkForm, WorksWallForm } from './link-forms.tsx';
import { FaqForm, PriceListForm, ScheduleForm } from './list-forms.tsx';
import { PicturesForm } from './pictures-form.tsx';
import {
  AvailabilityForm,
  CopyTextForm,
  DividerForm,
  MediaLinkForm,
  PageBreakNote,
  SectionForm,
  SpacerForm,
} from './simple-forms.tsx';
import { TextForm } from './text-form.tsx';

/**
 * Several types share a form where their fields are alike. A type that is missing here gets
 * `UnknownForm`.
 */
const forms = byBlockType<FunctionComponent<BlockFormProps>>({
  link: LinkForm,
  copy_text: CopyTextForm,
  text: TextForm,
  section: SectionForm,
  section_title: SectionForm,
  spacer: SpacerForm,
  divider: DividerForm,
  page_break: PageBreakNote,
  video: MediaLinkForm,
  music: MediaLinkForm,
  works_wall: WorksWallForm,
  schedule: ScheduleForm,
  price_list: PriceListForm,
  faq: FaqForm,
  availability: AvailabilityForm,
  image: ImageForm,
  image_split: SplitImageForm,
  image_row3: PicturesForm,
  image_grid: PicturesForm,
  image_slider: PicturesForm,
  product: PicturesForm,
});

/**
 * Stands in for the fields alone: hiding, copying and deleting work from the sheet as with other
 * types, as far as the catalog allows.
 */
const UnknownForm = () => <p class={css.note}>这个块在 App 里只能查看，请在网页编辑器里改。</p>;

interface BlockEditorProps {
  readonly state: CardEditorState;
  readonly blockId: number;
  readonly close: () => void;
}

/** The sheet in which one block of the card is edited. */
export function BlockEditor({ state, blockId, close }: BlockEditorProps) {
  // Looked up when the sheet opens and then kept. Looking it up at each render would take the form
  // away, with the words in it, as soon as another phone deletes the block. Another `blockId`
  // therefore needs a newly mounted sheet.
  const [opened] = useState(() => state.blockById(blockId));
  return opened ? <OpenBlock editor={state} opened={opened} close={close} /> : null;
}

interface OpenBlockProps {
  readonly editor: CardEditorState;
  readonly opened: EditorCardBlock;
  readonly close: () => void;
}

/**
 * Apart from `BlockEditor`, so that its hooks run only when there is a block to edit.
 */
function OpenBlock({ editor, opened, close }: OpenBlockProps) {
  const form = useScreenState(() => new BlockEditorState(editor, opened));
  // Read without a check, so the sheet may be rendered only while the data of the editor is
  // loaded.
  const catalog = editor.data.value!.catalog;
  const { type } = form;
  const Form = forms.get(type) ?? UnknownForm;
  const isDeleted = form.isDeleted.value;
  const isEnabled = form.block.value.isEnabled;
  const copy = () => {
    close();
    // `peek` takes the block as the form has it now, typed words included, which is why this also
    // serves for a deleted block. The copying belongs to the editor and goes on after the sheet
    // has closed.
    void editor.copyBlock(form.block.peek());
  };
  const remove = async () => {
    const isWanted = await showConfirmDialog({
      message: '删除这个块？',
      confirmLabel: '删除',
      danger: true,
      confirmTestId: 'confirm-delete',
    });
    // The question may be answered after the sheet has gone. Then nothing is deleted, even on a
    // yes.
    if (!isWanted || !form.isShown) return;
    // The sheet goes first, so nobody types into the block while its deletion is on the way.
    close();
    await form.delete();
  };
  return (
    <>
      <SheetHeader
        title={catalog.titleOf(type)}
        trailing={catalog.memberTypes.has(type) ? <MemberBadge /> : undefined}
      />
      {(isDeleted ? [deletedNotice] : noticesOf(form.block.value)).map((notice) => (
        <div key={notice} class={css.notice}>
          <NoticeBanner message={notice} />
        </div>
      ))}
      <SheetScroller testId="block-form">
        <Form form={form} />
      </SheetScroller>
      <div class={css.actions}>
        <ChipWrap>
          {!isDeleted && (
            <ActionPillButton
              label={isEnabled ? '隐藏' : '显示'}
              icon={isEnabled ? icons.eyeOff : icons.eye}
              compact
              testId="block-toggle"
              onTap={() => form.toggleEnabled()}
            />
          )}
          {!catalog.noCopy.has(type) && (
            <ActionPillButton
              label={isDeleted ? '用这些内容新建' : '复制'}
              icon={isDeleted ? icons.add : icons.copy}
              compact
              testId="block-copy"
              onTap={copy}
            />
          )}
          {!isDeleted && (
            <ActionPillButton
              label="删除"
              icon={icons.trash}
              compact
              danger
              testId="block-delete"
              onTap={() => void remove()}
            />
          )}
        </ChipWrap>
        <ActionPillButton label="完成" compact primary testId="block-done" onTap={() => close()} />
      </div>
    </>
  );
}

const deletedNotice = '这个块已在其他设备上删除，这里的修改不会再保存。';

/**
 * A block can have several notices at once, such as an expired membership and a blocked link, and
 * they appear in this order. Their texts also serve as keys in the list, so no two may be the
 * same.
 */
function noticesOf(block: EditorCardBlock): string[] {
  const notices = [
    block.isMemberHidden && '会员已到期：这个块在公开页不显示，内容保留。',
    block.reviewStatus === 'pending' && '图片审核中，通过前只有你能看到。',
    block.reviewStatus === 'rejected' && '图片未通过审核，请换一张。',
    block.isUrlBlocked && '这个链接不能在卡片上使用，公开页不显示这个按钮。',
  ];
  // Conditions that do not hold leave `false` behind, and just that is taken out, so each
  // condition has to be a real boolean.
  return notices.filter((notice) => notice !== false);
}
