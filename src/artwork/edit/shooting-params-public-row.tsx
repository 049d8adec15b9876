/*
 * Shows a checkbox for whether a work's shooting parameters are public, a button that folds a hint
 * in and out, and a line with the outcome of saving. The row owns its `ShootingParamsPublicState`,
 * so a tap is sent at once and does not wait for the save button of the page around it.
 */
import { useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState, useMissing } from '../../state/use-screen-state.ts';
import { TopIconButton } from '../../ui/inputs/buttons.tsx';
import { CheckRow } from '../../ui/inputs/switches.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { StatusLine } from '../status-line.tsx';
import type { Work } from '../work.ts';
import { ShootingParamsPublicState } from './shooting-params-public-state.ts';
import css from './tag-edit-page.module.css';

/** "公开拍摄参数" of a work; nothing until the service has said how it stands. */
export function ShootingParamsPublicRow({ work }: { work: Work }) {
  const { api } = useAppScope();
  const state = useLoadedState(() => new ShootingParamsPublicState(api, work));
  const [isInfoOpen, setInfoOpen] = useState(false);
  const isPublic = state.isPublic.value;
  useMissing(() => isPublic === undefined && void state.load());
  // Stands after all the hooks, which must run in the same order at each render. Only `undefined`
  // hides the row; `false` is a loaded setting and shows an empty box.
  if (isPublic === undefined) return null;
  // While a change is being saved the box gets no `onChange`.
  return (
    <div data-testid="edit-shooting-public-row">
      <div class={css.line}>
        <CheckRow
          label="公开拍摄参数"
          checked={isPublic}
          onChange={state.busy.value ? undefined : (next) => void state.setPublic(next)}
          testId="edit-shooting-public"
        />
        <TopIconButton
          icon={icons.info}
          label="说明"
          testId="edit-shooting-public-info"
          onTap={() => setInfoOpen(!isInfoOpen)}
        />
      </div>
      {isInfoOpen && (
        <NoticeBanner message="有拍摄参数可以被更好地搜索到" testId="edit-shooting-public-hint" />
      )}
      <StatusLine text={state.statusText.value} testId="edit-shooting-public-status" />
    </div>
  );
}
