/*
 * Lets the user choose what lies behind the card: a ready-made theme, a gradient, an own picture
 * or motion. A switch at the top decides which of four panels is mounted; switching changes only
 * local state and saves nothing. The panels read signals of the shared editor state and hand each
 * choice back to it, so what is marked as selected follows from that state and is never kept here.
 */
import { useAppScope } from '../../../app-scope.ts';
import { ActionPillButton, ChipWrap } from '../../../ui/inputs/buttons.tsx';
import { SegmentedChoice } from '../../../ui/inputs/choices.tsx';
import { OptionTile } from '../../../ui/inputs/option-tile.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { MemberBadge } from '../../../ui/pages/cards.tsx';
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { asJsonMap, textOrEmpty } from '../../../values/json.ts';
import { pickBlockImages } from '../blocks/pick-block-images.tsx';
import { BackgroundPresetTile } from '../pickers/background-preset-tile.tsx';
import { GradientEditor } from './gradient-editor.tsx';
import css from './looks-editor.module.css';
import type { LooksSectionProps } from './looks-editor.tsx';

export function BackgroundSection({ state }: LooksSectionProps) {
  // Until the user switches, this is the segment of the saved background, or `theme` if the
  // service names none. A value other than the four below would leave the panel empty.
  const segment = state.segment.value;
  return (
    <>
      <SegmentedChoice
        options={[
          ['theme', '主题'],
          ['gradient', '渐变'],
          ['image', '图片'],
          ['motion', '动态'],
        ]}
        value={segment}
        onSelect={(chosen) => state.chooseSegment(chosen)}
        look="compact"
        keyPrefix="bg-seg"
        label="背景"
      />
      <div class={css.segment}>
        {segment === 'theme' && <Themes state={state} />}
        {segment === 'gradient' && <GradientEditor state={state} />}
        {segment === 'image' && <OwnPicture state={state} />}
        {segment === 'motion' && <Motion state={state} />}
      </div>
    </>
  );
}

function Themes({ state }: LooksSectionProps) {
  return (
    <div class={css.themes}>
      {state.reply.value?.themes.map((theme) => {
        const id = textOrEmpty(theme.id);
        // `state.theme` is empty while a gradient or picture is in use, so no tile with an id is
        // marked then. A theme still being saved already counts as selected.
        const isSelected = id === state.theme.value;
        return (
          <OptionTile
            key={id}
            label={textOrEmpty(theme.label)}
            isSelected={isSelected}
            preview={<BackgroundPresetTile preset={theme} isSelected={isSelected} />}
            aspect={1}
            testId={`theme-${id}`}
            onTap={() => void state.applyLooksChange({ background_theme: theme.id })}
          />
        );
      })}
    </div>
  );
}

function OwnPicture({ state }: LooksSectionProps) {
  const app = useAppScope();
  const { background_state, background_review_pending } = state.page.value;
  // Read from the saved page, so the note and the button's label change only once the editor holds
  // the new page data.
  const isUsed = asJsonMap(background_state).kind === 'image';
  const pick = async () => {
    const picked = await pickBlockImages(app, { isSingle: true });
    // Picking takes as long as the user likes, and the editor may be gone by then: without the
    // second check a picture would be set from a closed sheet.
    if (picked && state.isShown) await state.setBackgroundImage(picked);
  };
  return (
    <>
      {isUsed && (
        <p class={css.note}>
          {background_review_pending === true ? '当前用的是图片背景（新图审核中）' : '当前用的是图片背景'}
        </p>
      )}
      <p class={css.ownPicture}>
        <MemberBadge />
        用自己的图当背景
      </p>
      <ChipWrap>
        <ActionPillButton
          label={isUsed ? '换一张' : '选择图片'}
          icon={icons.image}
          compact
          testId="bg-image-pick"
          busy={state.busy.value}
          onTap={() => void pick()}
        />
      </ChipWrap>
    </>
  );
}

/**
 * Saved value, name for keys and test ids, label. The value for no motion is the empty string,
 * which would make a poor test id, hence the separate `none`.
 */
const motions = [
  ['', 'none', '无'],
  ['flow', 'flow', '流光'],
  ['stars', 'stars', '星点'],
] as const;

function Motion({ state }: LooksSectionProps) {
  // Includes looks being tried out or saved, while `looks` below holds only what the service has
  // stored. The two can differ: a film that is only tried on gives `video` here, but no film URL
  // there.
  const current = textOrEmpty(state.looks.value.motion_bg);
  const { json, looks } = state.editor.data.value!;
  const hasFilm = textOrEmpty(looks.motion_video_url) !== '';
  const poster = hasFilm ? textOrEmpty(looks.motion_poster_url) : '';
  const chooseFilm = () => {
    // With a stored film and `flow` selected, a tap just switches back to that film, with no
    // upload. If the film is already the present look, or none is stored, the tap goes on to
    // picking; there a film kept in the draft may be used again without asking.
    if (hasFilm && current !== 'video') void state.applyLooksChange({ motion_bg: 'video' });
    else void state.pickAndUploadVideo('background');
  };
  return (
    <div class={css.tiles}>
      {motions.map(([value, name, label]) => (
        <OptionTile
          key={name}
          label={label}
          isForMembers={value !== ''}
          isSelected={value === current}
          width={64}
          aspect={1.2}
          testId={`motion-${name}`}
          onTap={() => value !== current && void state.applyLooksChange({ motion_bg: value })}
        />
      ))}
      {asJsonMap(json.card_video).available === true && (
        <OptionTile
          label={hasFilm ? '视频' : '上传视频'}
          isForMembers
          isSelected={current === 'video'}
          preview={
            poster ? (
              <MediaImageView link={poster} width="100%" height="100%" />
            ) : (
              <PathIcon commands={icons.add} />
            )
          }
          width={64}
          aspect={1.2}
          testId="motion-video"
          onTap={chooseFilm}
        />
      )}
    </div>
  );
}
