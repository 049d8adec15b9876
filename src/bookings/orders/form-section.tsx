/*
 * Holds the building blocks that the sections of the order form share: a titled card, a labelled
 * text field and a bare input. A labelled field is bound to the order by its key alone, from which
 * it finds its value, its highlight and its fault. The bare input adds moving on with the enter
 * key, for fields that need a layout of their own.
 */
import type { ReadonlySignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { FieldGroup } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput, type TextInputProps } from '../../ui/inputs/text-inputs.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import type { BookingEditorState } from './booking-editor-state.ts';
import css from './form-section.module.css';
import type { OrderFields } from './order-record.ts';

/** A card of the form with its title. */
export function BookingFormSection({ title, children }: { title: string; children: ComponentChildren }) {
  return (
    <section class={css.section}>
      <CardBox>
        <div class={css.body}>
          <h2 class={css.title}>{title}</h2>
          {children}
        </div>
      </CardBox>
    </section>
  );
}

/**
 * Fields that don't hold text become `never` and drop out of the union, so naming one as a text
 * field fails to compile.
 */
type TextFields = { [K in keyof OrderFields]: OrderFields[K] extends string ? K : never }[keyof OrderFields];

/**
 * The three omitted props are set by the component or, for `label`, declared anew as required.
 */
interface OrderTextFieldProps extends Omit<TextInputProps, 'value' | 'label' | 'faulty'> {
  readonly state: BookingEditorState;
  readonly field: TextFields;
  readonly label: string;
  readonly lines?: number;
  readonly help?: ComponentChildren;
}

/** One text of the order under its label. */
export function OrderTextField({ state, field, label, help, ...input }: OrderTextFieldProps) {
  // The order of the props below matters. The caller's props come after the default `onInput`, so
  // a caller can replace it but must then change the form itself. `value` and `faulty` come last
  // and can't be replaced.
  const { form } = state;
  return (
    <FieldGroup label={label} help={help} highlighted={form.missing.value.has(field)}>
      <FieldInput
        onInput={(text) => form.change(field, text)}
        {...input}
        value={form.fields[field]}
        faulty={state.isFaulty(field)}
      />
    </FieldGroup>
  );
}

/** The keyboard's enter key moves on to the next text field. */
export function FieldInput(
  props: TextInputProps & { readonly value: ReadonlySignal<string>; readonly lines?: number },
) {
  // The defaults come before `props`, so a field can have its own enter key or submit action.
  return <AppTextInput enterKey="next" onSubmit={focusNextText} {...props} />;
}

function focusNextText(): void {
  const current = document.activeElement as HTMLElement | null;
  const form = current?.closest('[data-testid="bk-order"]');
  // In document order, so the way through the fields follows the layout, across all sections
  // inside the form's element.
  const texts = [...(form?.querySelectorAll<HTMLElement>('input, textarea') ?? [])];
  // On the last of five fields this reads place 5, which is undefined, and the field loses focus.
  // Without a surrounding form the list is empty and the same happens.
  const next = texts[texts.indexOf(current!) + 1];
  if (next) next.focus();
  else current?.blur();
}
