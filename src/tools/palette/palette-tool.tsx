/*
 * Draws the palette screen as two cards: one to pick a picture, one with the colours found in it.
 * Taps go to the methods of `PaletteState`, and its signals bring the results back, so the cards
 * don't talk to each other. The second card appears once a picture with at least one colour was
 * read, and a tap on a main colour there changes the base of the schemes below it.
 */
import { useAppScope } from '../../app-scope.ts';
import type { Work } from '../../artwork/work.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import { MasonryImageGrid } from '../../ui/pictures/masonry-image-grid.tsx';
import { ToolCard, ToolCards } from '../tool-card.tsx';
import { ColourSwatch } from './colour-swatch.tsx';
import type { PaletteState } from './palette-state.ts';
import css from './palette-tool.module.css';
import type { PictureColours } from './palette-worker.ts';

interface StateProps {
  readonly state: PaletteState;
}

export function PaletteTool({ state }: StateProps) {
  return (
    <ToolCards>
      <PickerCard state={state} />
      <ColoursCard state={state} />
    </ToolCards>
  );
}

function PickerCard({ state }: StateProps) {
  const app = useAppScope();
  // The sign-in may take a while, so `isShown` is read after it: a screen left in the meantime
  // must not open the list or start loading it.
  const toggleWorks = async () => {
    // Guests have no works.
    if ((await app.requireSignedIn('page')) && state.isShown) state.toggleWorks();
  };
  // List, spinner and message depend on separate signals and can appear together: an album picture
  // may be read while the list stays open, whereas choosing a work closes the list first.
  return (
    <ToolCard title="选一张图">
      <ChipWrap>
        <ActionPillButton
          label="从相册选图"
          primary
          testId="st-file"
          onTap={() => void state.pickAlbumImage()}
        />
        <ActionPillButton label="选我的作品" testId="st-works" onTap={() => void toggleWorks()} />
      </ChipWrap>
      <NoticeBanner message="图片只在这台手机上读取，不会上传。" />
      {state.areWorksShown.value && <OwnWorks state={state} />}
      {state.isReading.value && <Spinner label="正在读取图片" late testId="st-reading" />}
      <InlineMessageBox message={state.errorText.value} testId="st-palette-error" />
    </ToolCard>
  );
}

function OwnWorks({ state }: StateProps) {
  const { reply, loadError } = state.works;
  const works = reply.value;
  // Waiting and failure both leave `reply` unset, so this view stands for either, and its retry
  // starts the same load again.
  if (!works) return <LoadErrorView message={loadError.value} onRetry={() => void state.works.load()} />;
  // Also the case when works came but were taken down, since the state filters those out.
  if (works.length === 0) return <NoticeBanner message="还没有上传过作品。" />;
  // A tap makes the state close the list, which removes this grid while the chosen picture loads.
  return (
    <MasonryImageGrid
      items={works}
      idOf={(work) => work.imageId}
      ratioOf={(work) => work.aspectRatio.value}
      labelOf={(work) => work.description || '选择图片'}
      columns={3}
      onTap={(work) => void state.chooseWork(work)}
      picture={(work) => <WorkPicture work={work} />}
    />
  );
}

/**
 * A component of its own, so that a changed `thumbUrl` signal redraws this one picture and not the
 * whole list.
 */
const WorkPicture = ({ work }: { work: Work }) => (
  <MediaImageView link={work.thumbUrl.value} width="100%" height="100%" />
);

function ColoursCard({ state }: StateProps) {
  const picture = state.picture.value;
  // A picture without colours hides the card; the state has then set an error text, which the
  // picker card shows.
  return picture && picture.colours.length > 0 ? <Colours state={state} picture={picture} /> : null;
}

function Colours({ state, picture }: StateProps & { readonly picture: PictureColours }) {
  const { clipboard } = useAppScope().deps;
  // The 3 matches the number of schemes that `colourSchemes` gives; `slice` below draws no more of
  // them than `step` says.
  const step = useDrawingSteps(3);
  return (
    <ToolCard testId="st-palette-result">
      <div class={css.main}>
        <div class={css.picture}>
          <LocalPicture picture={picture.preview} />
        </div>
        <div class={css.colours}>
          <h2 class={css.title}>主色</h2>
          <ChipWrap>
            {picture.colours.map((colour, index) => (
              <ColourSwatch
                key={index}
                colour={colour}
                clipboard={clipboard}
                testId={`st-color-${index}`}
                isSelected={index === state.selected.value}
                onSelect={() => state.selectColour(index)}
              />
            ))}
          </ChipWrap>
        </div>
      </div>
      <NoticeBanner message="点色块切换下面配色方案的基准色，点色值复制。" />
      {state.schemes.value.slice(0, step).map(({ title, colours }) => (
        <section key={title}>
          <h2 class={css.title}>{title}</h2>
          <ChipWrap>
            {colours.map((colour, index) => (
              <ColourSwatch key={index} colour={colour} clipboard={clipboard} />
            ))}
          </ChipWrap>
        </section>
      ))}
    </ToolCard>
  );
}
