/*
 * Asks the user what to do about works whose tags differ. The two buttons close the dialog with
 * 'skip' or 'recheck'. The list is drawn from the check passed in and doesn't follow later
 * corrections; after 'recheck', `PostTexts` runs a new check and asks again if the tags still
 * differ.
 */
import type { AppScope } from '../../../app-scope.ts';
import { openArtworkFromList } from '../../../artwork/open-artwork.ts';
import { worksOf } from '../../../artwork/work-store.ts';
import { Pressable, TextButton } from '../../../ui/inputs/buttons.tsx';
import { DialogFrame, showDialog } from '../../../ui/layers/dialogs.tsx';
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { asJsonMapList, asStringList, type JsonObject, textOrEmpty } from '../../../values/json.ts';
import css from './tag-check-dialog.module.css';

/** Shows the works whose tags differ. The user can correct them, or go on as they are. */
export const askAboutTags = (app: AppScope, check: JsonObject) =>
  showDialog<'recheck' | 'skip'>((close) => (
    <DialogFrame
      title="下列图片的角色、场景、服装选择不一致，请点击图片进行确认或修改"
      actions={
        <>
          <TextButton label="没有问题，继续生成" tone="muted" testId="pc-skip" onTap={() => close('skip')} />
          <TextButton label="已完成修改，再次检查" testId="pc-recheck" onTap={() => close('recheck')} />
        </>
      }
    >
      <div class={css.list}>
        {asJsonMapList(check.flagged).map((image, index) => (
          <FlaggedWork key={index} app={app} image={image} />
        ))}
      </div>
    </DialogFrame>
  ));

/**
 * One flagged work as a row that can be tapped: its thumbnail, and for each root the leaves found,
 * such as 'root：leaf、leaf'.
 */
function FlaggedWork({ app, image }: { app: AppScope; image: JsonObject }) {
  const id = textOrEmpty(image.image_id);
  // The list holds this one work, hence the index 0. The work is looked up at the tap, not while
  // drawing.
  const open = () => openArtworkFromList(app, [worksOf(app.api).ofId(id)], 0);
  // Without an id there is no work to open, so the row gets no tap handler but still shows its
  // differences.
  return (
    <Pressable class={css.work!} testId={`pc-check-item-${id}`} onTap={id ? open : undefined}>
      <span class={css.thumb}>
        <MediaImageView link={textOrEmpty(image.thumb_url)} width={56} height={56} />
      </span>
      <span>
        {asJsonMapList(image.diffs).map(({ root, leaves }) => (
          <span key={textOrEmpty(root)} class={css.diff}>
            {`${textOrEmpty(root)}：${asStringList(leaves).join('、')}`}
          </span>
        ))}
      </span>
    </Pressable>
  );
}
