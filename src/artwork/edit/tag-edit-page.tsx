/*
 * Lets the owner change the tags and marks of a work on a page of its own. `TagEditPage` creates
 * the `TagEditState`, shows an error view with a retry until the tag tree is there, and then the
 * form. Tags, the AI mark and the watermark are only chosen here and go out together with the save
 * button, while rotations and the shooting parameters row save by themselves at once. The page
 * closes with true only after a successful save.
 */
import type { Tag, TagTree } from '../../state/tag-catalogue.ts';
import { useLoadedState, useMissing } from '../../state/use-screen-state.ts';
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { CheckRow } from '../../ui/inputs/switches.tsx';
import { ErrorSlot, NoticeBanner } from '../../ui/layers/messages.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { FeaturePage, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { PlacePickerRow } from '../places/place-picker-row.tsx';
import { StatusLine } from '../status-line.tsx';
import { SelectedTagsStrip } from '../tags/selected-tags-strip.tsx';
import { TagPickerField } from '../tags/tag-picker-field.tsx';
import type { Work } from '../work.ts';
import { ShootingParamsPublicRow } from './shooting-params-public-row.tsx';
import css from './tag-edit-page.module.css';
import { type EditorApp, TagEditState } from './tag-edit-state.ts';

interface TagEditPageProps {
  readonly app: EditorApp;
  readonly work: Work;
  /** True after saving. */
  readonly onClose: (isSaved?: boolean) => void;
}

/** "编辑 Tag": what the owner of a work may change of it later. */
export function TagEditPage({ app, work, onClose }: TagEditPageProps) {
  const state = useLoadedState(() => new TagEditState(app, work));
  // `loadPolicy` returns at once when the policy is there, so calling it besides `load` does no
  // harm. The form does not wait for it: without a policy only the adding of new tags is missing.
  useMissing(() => void state.loadPolicy());
  const tree = state.tree.value;
  const isSaving = state.busy.value;
  const save = async () => {
    // After a refused save the page stays open with the choices and the error. The back button
    // calls `onClose` without a value, so `openArtworkEditor` then reports nothing as saved.
    if (await state.save()) onClose(true);
  };
  return (
    <FeaturePage title="编辑 Tag" onBack={() => onClose()} testId="tag-edit-page">
      <MiniAppPageBody
        bottom={
          tree && (
            <FilledButton
              label={isSaving ? '保存中…' : '保存修改'}
              onTap={isSaving ? undefined : () => void save()}
              testId="tag-edit-save"
            />
          )
        }
      >
        {tree ? (
          <TagEditForm state={state} tree={tree} work={work} />
        ) : (
          <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
        )}
      </MiniAppPageBody>
    </FeaturePage>
  );
}

/**
 * Compares the Chinese name, which decides where the place row goes.
 */
const isScene = (root: Tag) => root.chineseName === '场景';

function TagEditForm({ state, tree, work }: { state: TagEditState; tree: TagTree; work: Work }) {
  const { selection, rotation, toggleTag } = state;
  // The policy may bring chips for adding tags, which move the others.
  useChangeUnderFinger(state.policy.value);
  const isBusy = state.busy.value;
  // Gives a handler, or `undefined` while the page is saving or another turn is under way. A save
  // waits for a running turn, and no new turn may start behind it.
  const turn = (degrees: 90 | -90) =>
    isBusy || rotation.busy.value ? undefined : () => void rotation.rotate(degrees);
  // Made once and put in one of two spots: inside the picker at the scene root, or below the
  // picker when the tree has no such root. Without the second spot the place could not be edited
  // with such a catalogue.
  const place = <PlacePickerRow work={work} />;
  return (
    <>
      <SelectedTagsStrip tree={tree} selection={selection} onRemove={toggleTag} />
      <div class={css.error}>
        <ErrorSlot message={state.errorText.value} busy={isBusy} testId="tag-edit-error" />
      </div>
      <TagPickerField
        tree={tree}
        selection={selection}
        onToggle={toggleTag}
        extraForRoot={(root) => isScene(root) && place}
        policy={state.policy.value}
        onCreate={state.createTag}
      />
      {!tree.roots.some(isScene) && place}
      <div class={css.turns}>
        <OutlinedButton label="↶ 左转 90°" onTap={turn(-90)} testId="edit-rotate-left" />
        <OutlinedButton label="↷ 右转 90°" onTap={turn(90)} testId="edit-rotate-right" />
      </div>
      <CheckRow
        label="这是 AI 生成的作品"
        checked={state.aiArtwork.value}
        onChange={isBusy ? undefined : (isAi) => void state.setAiArtwork(isAi)}
        testId="edit-ai-artwork"
      />
      <CheckRow
        label="添加水印"
        checked={state.watermark.value}
        onChange={isBusy ? undefined : (isOn) => state.setWatermark(isOn)}
        testId="edit-watermark"
      />
      <NoticeBanner message="缩略图与预览右下角显示 “Tavlo · 昵称”，原图不加；更改后浏览图会在后台重新生成。" />
      <ShootingParamsPublicRow work={work} />
      <StatusLine text={rotation.statusText.value} testId="tag-edit-status" />
    </>
  );
}
