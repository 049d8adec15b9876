/*
 * Lists the catalog's notices, each under its name with buttons for its languages. A tap hands all
 * texts of that language to `close`, so the caller gets the texts alone, without the notice or the
 * language they came from.
 */
import { ActionPillButton, ChipWrap } from '../../../ui/inputs/buttons.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import type { CardEditorData } from '../editor-data.ts';
import { SheetScroller } from '../sheets/editor-sheet.tsx';
import css from './statement-template-list.module.css';

/**
 * The buttons follow this order. A language that a notice has but this list lacks gets no button.
 */
const languages = [
  ['zh', '中文'],
  ['ja', '日本語'],
  ['en', 'English'],
] as const;

interface StatementTemplateListProps {
  readonly data: CardEditorData;
  /** Given the texts of the chosen language. */
  readonly close: (texts: readonly string[]) => void;
}

/** Ready-made statements, each in some languages. */
export const StatementTemplateList = ({ data, close }: StatementTemplateListProps) => (
  <>
    <SheetHeader title="声明模板" />
    <SheetScroller>
      {data.catalog.notices.map(({ code, name, langs }) => (
        <section key={code} class={css.template}>
          <h3 class={css.name}>{name}</h3>
          <ChipWrap>
            {languages.map(([language, label]) => {
              const texts = langs[language] ?? [];
              // A language with no text or just one is left out: with two texts in `zh` and one in
              // `en`, only 中文 is offered. The notice's name stays even if no button is left.
              if (texts.length < 2) return null;
              return (
                <ActionPillButton
                  key={language}
                  label={label}
                  compact
                  testId={`notice-${code}-${language}`}
                  onTap={() => close(texts)}
                />
              );
            })}
          </ChipWrap>
        </section>
      ))}
    </SheetScroller>
  </>
);
