/*
 * Displays the selected picture with its lighting card and, below, the tools that the config
 * switches on. The best picture at hand is used: the preview if loaded, else the thumbnail, else a
 * placeholder. A missing preview is requested from the queue and arrives through the item's
 * signal. Each tool names the method of the screen's actions that a tap calls, so a new entry in
 * the table needs a method that works with the item alone.
 */
import { useComputed } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import css from './item-stage-panel.module.css';
import type { ItemViewProps } from './item-view-props.ts';
import { LightingDiagramCard } from './lighting-diagram-card.tsx';
import { showOriginalPicture } from './original-picture-page.tsx';
import { UploadToolButton } from './upload-tool-button.tsx';

/** In the order shown. The service's config switches each one on. */
const pictureTools = [
  {
    name: 'crop',
    label: '裁剪',
    testId: 'upload-tool-crop',
    icon: ['p:M7 2v15h15', 'p:M2 7h15v15'],
    use: 'cropItemImage',
  },
  {
    name: 'trim_border',
    label: '去黑边',
    testId: 'upload-tool-trim',
    icon: ['r:7,7,10,10,1', 'p:M3 7V3h4M17 3h4v4M21 17v4h-4M7 21H3v-4'],
    use: 'trimItemBlackBorder',
  },
  {
    name: 'split_collage',
    label: '分解组图',
    testId: 'upload-tool-split',
    icon: icons.grid,
    use: 'splitItem',
  },
] as const;

interface StagePanelProps extends ItemViewProps {
  /** The picture is displayed, or has failed to load. */
  readonly onSettled: () => void;
}

/** The selected picture, large, with the tools that change it. */
export function ItemStagePanel({ screen, item, onSettled }: StagePanelProps) {
  const { actions, queue, setup } = screen;
  const source = useComputed(() => item.now.source).value;
  // The card is needed in two cases: the picture has a diagram here, or its draft is marked as
  // having one.
  const hasLighting = useComputed(() => !!item.now.lighting || item.now.lightingOnDraft).value;
  const preview = item.preview.value;
  const picture = preview ?? item.thumbnail.value;
  // The effect doesn't read `source`, but depends on it on purpose: if the file is replaced while
  // no preview is there, the preview is requested again for the new file.
  useEffect(() => {
    if (!preview) void queue.loadItemPreview(item);
  }, [item, queue, preview, source]);
  // Without any picture to show, the tools stay visible but do nothing.
  const canChange = picture && actions.isItemEditable(item);
  // Filtering keeps the table's order, whatever order the config has.
  const offered = pictureTools.filter(({ name }) => setup.tools.value.isOn(name));
  return (
    <>
      <div class={css.stage} data-testid="upload-stage">
        {picture ? (
          <StagePicture screen={screen} item={item} picture={picture} onSettled={onSettled} />
        ) : (
          <NoPicture />
        )}
        {hasLighting && <LightingDiagramCard screen={screen} item={item} />}
      </div>
      {offered.length > 0 && (
        <div class={css.tools}>
          {offered.map(({ name, use, ...tool }) => (
            <UploadToolButton
              key={name}
              {...tool}
              onTap={canChange ? () => void actions[use](item) : undefined}
            />
          ))}
        </div>
      )}
    </>
  );
}

const NoPicture = () => (
  <span class={css.none}>
    <PathIcon commands={icons.image} size={56} strokeWidth={1.4} />
  </span>
);

/**
 * `picture` is the preview or thumbnail chosen by the panel. The rotation is passed along
 * separately, here and to the page with the original, because the file itself is not turned.
 */
function StagePicture({ screen, item, picture, onSettled }: StagePanelProps & { readonly picture: Blob }) {
  const rotation = useComputed(() => item.now.rotationDegrees).value;
  // Handed over as a function, so drawing the stage doesn't read the full file; the page can ask
  // for it when opened.
  const readOriginal = () => screen.queue.readFile(item);
  return (
    <Pressable
      class={css.picture!}
      label="查看原图"
      testId="upload-preview"
      onTap={() => void showOriginalPicture({ picture, rotation, readOriginal })}
    >
      <LocalPicture picture={picture} rotation={rotation} contain onSettled={onSettled} />
    </Pressable>
  );
}
