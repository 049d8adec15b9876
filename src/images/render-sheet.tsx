/*
 * Shows pictures that the service draws in a bottom sheet, with buttons to close it or to save
 * them all. `showGeneratedImageSheet` passes its options to `RenderSheet`, which creates the
 * `RenderSheetState` that loads and saves. `Picture` turns the bytes of one picture into an
 * address that an `img` can show.
 */
import { useEffect, useState } from 'preact/hooks';
import type { ApiClient } from '../net/api-client.ts';
import type { SystemServices } from '../platform/dependencies.ts';
import { useLoadedState } from '../state/use-screen-state.ts';
import { FilledButton, OutlinedButton } from '../ui/inputs/buttons.tsx';
import { useLayerTitleId } from '../ui/layers/layers.tsx';
import { showSnackMessage } from '../ui/layers/messages.tsx';
import { SheetBody, showStyledBottomSheet } from '../ui/layers/sheets.tsx';
import { LoadErrorView } from '../ui/pages/load-failures.tsx';
import css from './render-sheet.module.css';
import { type RenderedImage, type RenderSheetOptions, RenderSheetState } from './render-sheet-state.ts';

interface GeneratedImageOptions extends RenderSheetOptions {
  readonly title: string;
  readonly note?: string;
}

interface RenderService {
  readonly api: ApiClient;
  readonly deps: { readonly systemServices: SystemServices };
}

/** Lets the service draw pictures and shows them in a sheet; ends when that closes. */
export async function showGeneratedImageSheet(
  service: RenderService,
  options: GeneratedImageOptions,
): Promise<void> {
  await showStyledBottomSheet((close) => <RenderSheet {...options} service={service} onClose={close} />, {
    testId: `render-${options.renderKind}`,
  });
}

interface RenderSheetProps extends GeneratedImageOptions {
  readonly service: RenderService;
  readonly onClose: () => void;
}

/**
 * After the named props are taken out, `options` holds `renderKind`, `params` and `fileBase`,
 * which is what the state needs.
 */
function RenderSheet({ service, title, note, onClose, ...options }: RenderSheetProps) {
  const state = useLoadedState(() => new RenderSheetState(service.api, service.deps.systemServices, options));
  const images = state.images.value;
  const isSaving = state.busy.value;
  const save = async () => {
    const outcome = await state.saveAllToAlbum();
    // There is no outcome when the user has cancelled, and then no message appears.
    if (outcome) showSnackMessage(outcome);
  };
  // The save button gets no handler while the pictures are missing, the list is empty or a save is
  // running, so a second tap can't start another save.
  const buttons = (
    <div class={css.buttons}>
      <OutlinedButton label="关闭" testId="render-close" onTap={onClose} />
      <FilledButton
        label={isSaving ? '正在保存…' : '保存到相册'}
        testId="render-save"
        onTap={images?.length && !isSaving ? () => void save() : undefined}
      />
    </div>
  );
  // The error view stands for as long as `images` is undefined. An empty list is truthy, so it
  // shows neither that view nor a picture.
  return (
    <SheetBody footer={buttons}>
      <h2 class={css.title} id={useLayerTitleId()}>
        {title}
      </h2>
      {!images && <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />}
      {images?.map((image, index) => (
        <Picture key={image.id} image={image} label={`${title}，第 ${index + 1} 张`} index={index} />
      ))}
      {note && <p class={css.note}>{note}</p>}
    </SheetBody>
  );
}

function Picture({ image, label, index }: { image: RenderedImage; label: string; index: number }) {
  const [address, setAddress] = useState<string>();
  // An object URL keeps its blob in memory until it is revoked, so the cleanup does that when the
  // picture changes or leaves the page. The address is made after the first drawing, which
  // therefore has no `src`.
  useEffect(() => {
    const made = URL.createObjectURL(new Blob([image.bytes]));
    setAddress(made);
    return () => URL.revokeObjectURL(made);
  }, [image]);
  return <img class={css.picture} src={address} alt={label} data-testid={`render-image-${index}`} />;
}
