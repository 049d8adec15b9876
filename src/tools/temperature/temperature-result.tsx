/*
 * Shows what the state has computed: the light before and after the gels as two swatches, and the
 * shift, mired, kelvin and tint as text. The signals are read while drawing, so a change of light
 * or gels draws the card again.
 */
import { hexColorText, type Rgb } from '../../images/pixels/rgb.ts';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { formatDecimal } from '../numbers.ts';
import { ToolCard } from '../tool-card.tsx';
import type { GelStackResult } from './gels.ts';
import css from './temperature-result.module.css';
import type { TemperatureState } from './temperature-state.ts';

/**
 * The CC values are multiples of 3.75, which binary numbers hold exactly, so opposite gels cancel
 * to exactly 0.
 */
function tintText({ cc }: GelStackResult): string {
  if (cc === 0) return '无';
  return cc > 0 ? `偏绿 CC${formatDecimal(2, cc)}G` : `偏品红 CC${formatDecimal(2, -cc)}M`;
}

/** The colour of the light behind the gels. */
export function TemperatureResult({ state }: { state: TemperatureState }) {
  // Its inRange counts for the notice only while the light itself is in range; otherwise
  // SourceCard already shows a notice.
  const result = state.result.value;
  const { shift, resultMired, resultKelvin } = result;
  const sign = shift > 0 ? '+' : shift < 0 ? '−' : '';
  // Two full CTB gels on 5600 K give 178.6 − 262 = −83.4 mired. The kelvin is then NaN, so both
  // values show a dash.
  const isLight = resultMired > 0;
  return (
    <ToolCard testId="st-temp-result">
      <div class={css.swatches}>
        <Swatch name="base" label="原光源" colour={state.sourceColour.value} />
        <Swatch name="result" label="加色片后" colour={state.resultColour.value} />
      </div>
      <dl class={css.values}>
        <Value label="色片偏移" testId="st-shift" text={`${sign}${Math.abs(shift)} Mired`} />
        <Value
          label="结果 Mired"
          testId="st-result-mired"
          text={isLight ? formatDecimal(1, resultMired) : '—'}
        />
        <Value
          label="结果色温"
          testId="st-result-kelvin"
          text={isLight ? `${formatDecimal(0, resultKelvin)} K` : '—'}
        />
        <Value label="绿 / 品红" testId="st-result-cc" text={tintText(result)} />
      </dl>
      {state.isInRange.value && !result.inRange && (
        <NoticeBanner message="叠加后超出 1500–12000K，色块只按边界近似。" />
      )}
    </ToolCard>
  );
}

function Swatch({ name, label, colour }: { name: string; label: string; colour: Rgb }) {
  return (
    <figure class={css.swatch}>
      <div
        class={css.colour}
        style={{ background: hexColorText(colour) }}
        data-testid={`st-swatch-${name}`}
      />
      <figcaption>{label}</figcaption>
    </figure>
  );
}

/**
 * The test id sits on the value alone, without its label.
 */
const Value = ({ label, text, testId }: { label: string; text: string; testId: string }) => (
  <div class={css.value}>
    <dt>{label}</dt>
    <dd data-testid={testId}>{text}</dd>
  </div>
);
