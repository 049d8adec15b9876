/*
 * Shows the reference pictures of an order as numbered tiles, followed by an add button for as
 * long as the limit leaves room. The list, the limit, the error text and the busy mark are read
 * from the `OrderImagesState` passed in, and taps call its `addImage` and `deleteImage`, so a
 * change in that state redraws the tiles. One `busy` signal disables adding and deleting together,
 * which keeps a second change from being started here while one is running.
 */
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import css from './note-images.module.css';
import type { OrderImage } from './order-details.ts';
import type { OrderImagesState } from './order-images.ts';

/** The order's own reference images; a new order has to be saved before it can have some. */
export function NoteImages({ state, isNew }: { state: OrderImagesState; isNew: boolean }) {
  const images = state.images.value;
  const most = state.most.value;
  // A new order gets only this notice, without tiles or a button, since there is no saved order
  // yet to which a picture could belong.
  if (isNew) {
    return <NoticeBanner message={`保存后可以添加备注参考图（每单最多 ${most} 张，只有你自己能看）。`} />;
  }
  const busy = state.busy.value;
  return (
    <>
      <div class={css.images}>
        {images.map((image, place) => (
          <ImageTile key={image.id} image={image} place={place + 1} state={state} />
        ))}
        {images.length < most && (
          <button
            type="button"
            class={css.add}
            aria-label={`添加参考图 ${images.length} / ${most}`}
            aria-busy={busy}
            disabled={busy}
            data-testid="bk-image-add"
            onClick={() => void state.addImage()}
          >
            {busy ? <Spinner size={20} /> : <PathIcon commands={icons.add} size={20} />}
            {images.length} / {most}
          </button>
        )}
      </div>
      <InlineMessageBox message={state.errorText.value} />
      <NoticeBanner message="参考图只有你自己能看。" />
    </>
  );
}

/**
 * `place` counts from 1 and serves the labels alone; deleting passes the image itself, so a list
 * that shifts meanwhile cannot redirect it.
 */
function ImageTile({ image, place, state }: { image: OrderImage; place: number; state: OrderImagesState }) {
  const remove = async () => {
    const isMeant = await showConfirmDialog({
      message: '删除这张参考图？',
      confirmLabel: '删除',
      danger: true,
    });
    if (isMeant) await state.deleteImage(image);
  };
  return (
    <div class={css.tile}>
      <MediaImageView link={image.url} width={86} height={86} label={`参考图 ${place}`} />
      <button
        type="button"
        class={css.remove}
        aria-label={`删除参考图 ${place}`}
        disabled={state.busy.value}
        onClick={() => void remove()}
      >
        <PathIcon commands={icons.close} size={12} strokeWidth={2.5} />
      </button>
    </div>
  );
}
