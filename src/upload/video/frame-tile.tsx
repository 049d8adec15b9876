/*
 * Draws one frame of the grid: the picture, which opens the viewer, a mark that selects the frame,
 * and two pills for its role. All of it is read from the frame's own signal, so an edit made in
 * the viewer shows here too. Selecting goes straight to the frame. Roles go through the choice,
 * because a new lighting diagram takes that role away from another frame.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import { TileActionPill } from '../pictures/tile-action-pill.tsx';
import type { FrameChoice } from './frame-choice.ts';
import css from './frame-tile.module.css';
import { showFrameViewer } from './frame-viewer.tsx';
import type { FrameCandidate } from './video-analysis.ts';

interface FrameTileProps {
  readonly choice: FrameChoice;
  readonly frame: FrameCandidate;
  readonly index: number;
}

/**
 * `index` counts from 0 but the labels from 1, so index 0 is captioned "01" and index 11 "12".
 * Until the frame has a picture its area is empty, yet it can already be selected, given a role or
 * opened.
 */
export function FrameTile({ choice, frame, index }: FrameTileProps) {
  const { isSelected, role } = frame.now;
  const { picture } = frame;
  const name = `第 ${index + 1} 张`;
  return (
    <div class={`${css.tile} ${role ? css[role] : ''}`}>
      <Pressable
        class={`${css.picture} ${isSelected ? '' : css.left}`}
        label={`查看${name}`}
        testId={`video-frame-${index}`}
        onTap={() => showFrameViewer(choice, index)}
      >
        {picture && (
          <NearViewportGate>{(isNear) => isNear && <LocalPicture picture={picture} />}</NearViewportGate>
        )}
      </Pressable>
      <div class={css.top}>
        <span class={css.caption}>
          {String(index + 1).padStart(2, '0')} · {frame.seconds.toFixed(1)}s
        </span>
        <Pressable
          class={`${css.mark} ${isSelected ? css.selected : ''}`}
          label={`选中${name}`}
          isOn={isSelected}
          testId={`video-select-${index}`}
          onTap={() => frame.toggle()}
        >
          {isSelected && <PathIcon commands={icons.check} size={14} strokeWidth={3} />}
        </Pressable>
      </div>
      <div class={css.roles}>
        <TileActionPill
          label="设为例图"
          tone={role === 'example' ? 'example' : 'dark'}
          isOn={role === 'example'}
          testId={`video-example-${index}`}
          onTap={() => choice.toggleRole(frame, 'example')}
        />
        <TileActionPill
          label="设为灯位图"
          tone={role === 'lighting' ? 'lighting' : 'dark'}
          isOn={role === 'lighting'}
          testId={`video-lighting-${index}`}
          onTap={() => choice.toggleRole(frame, 'lighting')}
        />
      </div>
    </div>
  );
}
