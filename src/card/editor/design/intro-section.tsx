/*
 * Chooses the animation that opens the card, and can play it as a preview. The present type comes
 * from the looks overlaid with unsaved choices, and it decides which further controls appear:
 * candidate photos, another film, the preview and the duration. Choices go through the shared
 * state, which saves them or, without a membership, only tries them on.
 */
import { asksForLessMotion } from '../../../platform/phone-events.ts';
import { ActionPillButton, ChipWrap, Pressable } from '../../../ui/inputs/buttons.tsx';
import { SegmentedChoice } from '../../../ui/inputs/choices.tsx';
import { pushPage } from '../../../ui/layers/layers.tsx';
import { MemberBadge } from '../../../ui/pages/cards.tsx';
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { asJsonMap, asJsonMapList, textOrEmpty } from '../../../values/json.ts';
import { IntroMediaPlayer } from '../../intro/intro-media-player.tsx';
import type { CardView } from '../../model/card-view.ts';
import { cardHasIntroMedia } from '../../model/read-card.ts';
import css from './looks-editor.module.css';
import type { LooksSectionProps } from './looks-editor.tsx';
import { introSecondsOf, introTypeOf } from './looks-editor-state.ts';

/** `false` when there is no intro to show. */
export async function previewIntro(card: CardView): Promise<boolean> {
  // Nothing is played for somebody who asked their device for less motion, even if the card has an
  // intro. The result tells the caller whether a player was opened.
  if (!cardHasIntroMedia(card) || asksForLessMotion()) return false;
  await pushPage((close) => <IntroMediaPlayer card={card} onDone={() => close()} />);
  return true;
}

export function IntroSection({ state }: LooksSectionProps) {
  const looks = state.looks.value;
  const type = introTypeOf(looks);
  // Needs loaded editor data: the assertion fails if this is rendered earlier.
  const { json } = state.editor.data.value!;
  const hasFilms = asJsonMap(json.card_video).available === true;
  const card = state.editor.card.value;
  // Film is offered when the service allows it, and also when it is the present type; otherwise a
  // card with a film intro would have no selected option. Replacing the film still needs the
  // service's permission, so that button can be missing while the option is there.
  const types = [
    ['layout', '跟随版式'],
    ['photo', '场照淡入'],
    ...(hasFilms || type === 'video' ? [['video', '短视频'] as const] : []),
    ['', '无'],
  ] as const;
  // An intro that follows the layout has a duration but neither photos nor a preview, and no intro
  // hides all the controls below. The preview button gets no handler while the card is missing.
  return (
    <>
      <SegmentedChoice
        options={types}
        value={type}
        onSelect={(chosen) => void state.chooseIntro(chosen)}
        look="compact"
        keyPrefix="intro"
        label="开场动画"
      />
      <p class={css.members}>
        <MemberBadge />
        场照淡入、短视频是会员项
      </p>
      {type === 'photo' && <Candidates state={state} />}
      {(type === 'photo' || type === 'video') && (
        <div class={css.ways}>
          <ChipWrap>
            {type === 'video' && hasFilms && (
              <ActionPillButton
                label="换视频"
                compact
                testId="intro-video-pick"
                busy={state.busy.value}
                onTap={() => void state.pickAndUploadVideo('intro')}
              />
            )}
            <ActionPillButton
              label="预览"
              compact
              testId="intro-preview"
              onTap={card && (() => void previewIntro(card))}
            />
          </ChipWrap>
        </div>
      )}
      {type !== '' && (
        <div class={css.ways}>
          <SegmentedChoice
            options={[
              [1, '1 秒'],
              [2, '2 秒'],
            ]}
            value={introSecondsOf(looks)}
            onSelect={(seconds) => void state.applyLooksChange({ intro_duration: seconds })}
            look="compact"
            keyPrefix="intro-duration"
            label="开场时长"
          />
        </div>
      )}
    </>
  );
}

function Candidates({ state }: LooksSectionProps) {
  const candidates = asJsonMapList(state.editor.data.value!.json.intro_candidates);
  // Without candidates the row disappears. Choosing the photo intro then depends on an image id
  // chosen before; if there is none, `chooseIntro` shows a message instead.
  if (candidates.length === 0) return null;
  // Taken from the overlaid looks, so a tapped photo is marked at once, also while it is only
  // being tried on.
  const chosen = textOrEmpty(state.looks.value.intro_image_id);
  return (
    <div class={css.candidates}>
      {candidates.map(({ image_id, thumb_url }, place) => {
        const id = textOrEmpty(image_id);
        // A tap sends the type together with the image, so the change describes a complete photo
        // intro and is recognised as one for members by itself.
        return (
          <Pressable
            key={id}
            class={css.candidate!}
            isOn={id === chosen}
            label={`照片 ${place + 1}`}
            testId={`intro-image-${id}`}
            onTap={() => void state.applyLooksChange({ intro_type: 'photo', intro_image_id: id })}
          >
            <MediaImageView link={textOrEmpty(thumb_url)} width="100%" height="100%" />
          </Pressable>
        );
      })}
    </div>
  );
}
