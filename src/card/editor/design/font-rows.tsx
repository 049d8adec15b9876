import { DropDownField } from '../../../ui/inputs/form-rows.tsx';
import { asJsonMap, asJsonMapList, type JsonObject, textOrEmpty } from '../../../values/json.ts';
import css from './looks-editor.module.css';
import type { LooksSectionProps } from './looks-editor.tsx';

const slots = [
  ['body', '正文'],
  ['heading', '标题'],
  ['name', '名字'],
] as const;

const usual = [
  ['', '默认'],
  ['system', '系统字体'],
  ['serif', '衬线'],
  ['mono', '等宽'],
  ['rounded', '圆体'],
  ['song', '宋体'],
  ['kai', '楷体'],
  ['handwriting', '手写'],
  ['pixel', '像素'],
] as const;

/** The service's fonts follow the usual ones; a font with the code of a usual one replaces it. */
function choicesOf({ fonts }: JsonObject): ReadonlyMap<string, string> {
  const own = asJsonMapList(fonts).map(
    ({ code, label, tier }) =>
      [textOrEmpty(code), textOrEmpty(label) + (tier === 'member' ? '（会员）' : '')] as const,
  );
  return new Map([...usual, ...own]);
}

/** The fonts of all texts on the card that don't set their own. */
export function FontRows({ state }: LooksSectionProps) {
  const choices = choicesOf(state.editor.data.value!.json);
  const fonts = asJsonMap(state.pageStyle.value.fonts);
  return slots.map(([slot, label]) => {
    const chosen = textOrEmpty(fonts[slot]);
    return (
      <div key={slot} class={css.font}>
        <span class={css.fontSlot}>{label}</span>
        <DropDownField
          options={choices}
          value={choices.has(chosen) ? chosen : ''}
          onSelect={(code) =>
            void state.applyLooksChange({ page_style: { fonts: { [slot]: code || null } } })
          }
          label={`${label}字体`}
          testId={`font-${slot}`}
        />
      </div>
    );
  });
}
