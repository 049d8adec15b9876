/*
 * Opens the photo picker as a page of its own and gives its caller the chosen images as a promise.
 * One `GalleryPickerState` holds everything the page shows: the header, the album panel, the grid
 * and the bar below read its signals and call its methods. The page ends through `close`, which
 * the state receives as its callback for the finished images and the close button calls with an
 * empty list.
 */
import { useRef } from 'preact/hooks';
import type { PickedImage } from '../../platform/dependencies.ts';
import type { PhotoLibrary } from '../../platform/photo-library.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { Pressable, TextLinkButton, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { pushPage, useBack, usePageTitleId } from '../../ui/layers/layers.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { GalleryAccess } from './gallery-access.ts';
import { GalleryAlbumPanel } from './gallery-albums.tsx';
import { GalleryGrid } from './gallery-grid.tsx';
import { GalleryNextBar } from './gallery-next-bar.tsx';
import css from './gallery-picker-page.module.css';
import { GalleryPickerState } from './gallery-picker-state.ts';

interface GalleryPickOptions {
  readonly largest: number | undefined;
  readonly isLimited: boolean;
}

/** The chosen photos, in the order of the taps; none when the user goes back. */
export async function showGalleryPicker(
  library: PhotoLibrary,
  options: GalleryPickOptions,
): Promise<readonly PickedImage[]> {
  const gallery = new GalleryAccess(library);
  // The state gets `close` itself, so what `confirm` hands over becomes the result of this
  // promise.
  const images = await pushPage<readonly PickedImage[]>((close) => (
    <GalleryPicker
      create={() => new GalleryPickerState({ gallery, ...options }, close)}
      onClose={() => close([])}
    />
  ));
  // A page that ends without a result counts as nothing chosen, so callers can rely on a list.
  return images ?? [];
}

interface GalleryPickerProps {
  readonly create: () => GalleryPickerState;
  readonly onClose: () => void;
}

function GalleryPicker({ create, onClose }: GalleryPickerProps) {
  const state = useLoadedState(create);
  const isPanelOpen = state.isPanelOpen.value;
  const body = useRef<HTMLDivElement>(null);
  // A double tap on an album must not open the photo below it.
  useChangeUnderFinger(isPanelOpen, () => body.current!);
  // Back first closes an open album panel and returns true; with the panel closed it returns
  // false, as there was nothing to undo here.
  useBack(() => {
    if (state.isPanelOpen.peek()) state.togglePanel();
    else return false;
    return true;
  });
  return (
    <div class={css.page} data-testid="gallery-picker">
      <header class={css.top}>
        <TopIconButton icon={icons.close} label="关闭" testId="gallery-close" onTap={onClose} />
        <h1 class={css.title} id={usePageTitleId()}>
          <Pressable
            class={css.switch!}
            isOn={isPanelOpen}
            testId="gallery-album-switch"
            onTap={state.albums.value.length > 0 ? () => state.togglePanel() : undefined}
          >
            <span class={css.album}>{state.labelOf(state.current.value)}</span>
            <span class={`${css.arrow} ${isPanelOpen ? css.open : ''}`}>
              <PathIcon commands={icons.chevronDown} size={18} />
            </span>
          </Pressable>
        </h1>
      </header>
      {state.isLimited.value && (
        <div class={css.limited} data-testid="gallery-limited">
          <span>你只允许 Tavlo 读取部分照片</span>
          <TextLinkButton
            label="管理可访问的照片"
            testId="gallery-manage-access"
            onTap={() => void state.manageLimitedAccess()}
          />
        </div>
      )}
      <div ref={body} class={css.body}>
        {/* First, so that a keyboard comes to the albums without passing the photos below them. */}
        {isPanelOpen && <GalleryAlbumPanel state={state} />}
        <Photos state={state} />
      </div>
      <GalleryNextBar state={state} onNext={() => void state.confirm()} />
    </div>
  );
}

/**
 * The order of the checks matters. Photos already listed stay on screen whatever happens to a
 * later page, loading comes before an error, and only an album with none of these is called empty.
 */
function Photos({ state }: { readonly state: GalleryPickerState }) {
  const failure = state.errorText.value;
  // The key gives each album a grid of its own, so nothing the grid keeps, such as its scroll
  // position, passes from one album to the next.
  if (state.assets.value.length > 0) return <GalleryGrid key={state.current.value?.id} state={state} />;
  if (state.isLoading.value)
    return (
      <div class={css.message}>
        <Spinner label="正在读取相册" />
      </div>
    );
  if (failure)
    return (
      <div class={css.message}>
        <p role="alert">{failure}</p>
        <TextLinkButton label="重试" size={15} testId="gallery-retry" onTap={() => void state.load()} />
      </div>
    );
  return (
    <p class={css.message} data-testid="gallery-empty">
      {state.isLimited.value
        ? '还没有可访问的照片，点“管理可访问的照片”选择要给 Tavlo 读取的照片。'
        : '相册里还没有图片。'}
    </p>
  );
}
