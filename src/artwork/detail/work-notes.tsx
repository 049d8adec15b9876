/*
 * Draws the notes below a work: its tags, the place, notices about AI and pending review, and the
 * shooting settings. It only reads the work and loads nothing itself, so a part whose data is
 * absent is simply left out. The place row is the one part that reacts to a tap, by opening a
 * search for that place.
 */
import { useAppScope } from '../../app-scope.ts';
import { ChipWrap, Pressable } from '../../ui/inputs/buttons.tsx';
import { TagChipView } from '../../ui/inputs/choices.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import type { ImagePlace } from '../places/image-place.ts';
import type { ShootingParams } from '../shooting-notes.ts';
import type { Work } from '../work.ts';
import css from './work-notes.module.css';

/** What the work shows, where, and with which settings it was taken. */
export function WorkNotes({ work }: { work: Work }) {
  // The loader asks for the place separately, after the details, so the notes must also do without
  // one.
  const place = work.place.value;
  // The private note below needs an explicit `false` in `shootingParamsPublic`; an undefined flag
  // doesn't claim that the settings are hidden.
  const params = work.shootingParams;
  return (
    <>
      <h2>Tag</h2>
      <ChipWrap>
        {work.tags.value.map(({ name, color, tagId }, index) => (
          <TagChipView key={tagId ?? `${name}-${index}`} name={name} colour={color} />
        ))}
      </ChipWrap>
      {place && <PlaceRow place={place} />}
      {work.isAiArtwork && (
        <div class={css.notice}>
          <NoticeBanner message="本图为 AI 作品" testId="detail-ai-notice" />
        </div>
      )}
      {work.reviewPending.value && (
        <p class={css.pending} data-testid="detail-review-pending">
          审核中：管理员审核通过后其他人才能看到，现在只有你自己能看到。
        </p>
      )}
      {params && <Shooting params={params} isPrivate={work.shootingParamsPublic === false} />}
    </>
  );
}

/** Leads to the other works of the place, unless that still waits for its review. */
function PlaceRow({ place }: { place: ImagePlace }) {
  const app = useAppScope();
  const { placeId, name, isPending } = place;
  const content = (
    <>
      <PathIcon commands={icons.pin} size={16} />
      <span data-testid="detail-place">{isPending ? `${name}  审核中` : name}</span>
    </>
  );
  // Tested against `undefined`, so an id of 0 would still give a link. A pending place stays plain
  // text even if it has an id.
  if (isPending || placeId === undefined) return <div class={css.place}>{content}</div>;
  return (
    <Pressable class={css.place!} onTap={() => app.openRoute(`/search?place=${placeId}`)}>
      {content}
    </Pressable>
  );
}

function Shooting({ params, isPrivate }: { params: ShootingParams; isPrivate: boolean }) {
  const { lines, firstLineIsHeading } = params;
  return (
    <>
      <h2>拍摄参数</h2>
      <div class={css.shooting} data-testid="detail-shooting">
        {lines.map((line, index) => (
          <p
            key={`${index} ${line}`}
            class={firstLineIsHeading && index === 0 ? css.gear : undefined}
            data-testid={`detail-shooting-${index}`}
          >
            {line}
          </p>
        ))}
        {isPrivate && <p data-testid="detail-shooting-private">拍摄参数未公开，只有你自己能看到。</p>}
      </div>
    </>
  );
}
