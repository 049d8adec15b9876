/*
 * Shows the ready-made templates with their tag filters, and marks the chosen one. Filtering and
 * choosing are left to the shared state: this tab draws the templates it offers and reports taps.
 */
import { ChoicePill } from '../../../ui/inputs/choices.tsx';
import { Spinner } from '../../../ui/look/spinner.tsx';
import { MemberStylesLine } from './member-styles-line.tsx';
import css from './style-share.module.css';
import type { StyleTabProps } from './style-share-sheet.tsx';
import { templateId } from './style-share-state.ts';
import { TemplateTile } from './template-tile.tsx';

export function PresetsTab({ state }: StyleTabProps) {
  const styles = state.reply.value;
  // After a failed load the tab stays empty, because the sheet around it shows the error with a
  // retry.
  if (!styles) return state.loadError.value ? null : <Spinner size={20} stroke={2} label="正在加载" />;
  const filter = state.tagFilter.value;
  // The chosen tile is found by identity, so the state must hold the very object from its list; an
  // equal copy would leave all tiles unmarked.
  const chosen = state.template.value;
  return (
    <>
      {styles.tags.length > 0 && (
        <div class={css.filters} data-testid="tpl-filters">
          <ChoicePill
            label="全部"
            selected={filter === ''}
            testId="tpl-filter-all"
            onTap={() => state.selectTagFilter('')}
          />
          {styles.tags.map(({ id, label }) => (
            <ChoicePill
              key={id}
              label={label}
              selected={filter === id}
              testId={`tpl-filter-${id}`}
              onTap={() => state.selectTagFilter(id)}
            />
          ))}
        </div>
      )}
      <div class={css.templates}>
        {state.templates.value.map((template) => (
          <TemplateTile
            key={templateId(template)}
            template={template}
            isSelected={template === chosen}
            onTap={() => state.chooseTemplate(template)}
          />
        ))}
      </div>
      {chosen && <MemberStylesLine item={chosen} mode={state.mode.value} />}
    </>
  );
}
