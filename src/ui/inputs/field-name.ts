import { createContext } from 'preact';
import { useContext, useId, useMemo } from 'preact/hooks';

interface FieldName {
  readonly labelId: string;
  readonly controlId: string;
}

/** Joins a label to the control below it for screen readers, so that no caller has to. */
export const FieldNameContext = createContext<FieldName | undefined>(undefined);

export function useNewFieldName(): FieldName {
  const id = useId();
  return useMemo(() => ({ labelId: `${id}-label`, controlId: id }), [id]);
}

/** Attributes that name an input or a switch: its own label, else the one beside it. */
export function useInputName(label?: string) {
  const field = useContext(FieldNameContext);
  return label === undefined ? { id: field?.controlId } : { 'aria-label': label };
}

/** The same for a button that shows a value: its name is the label with the value. */
export function useValueName(label: string | undefined, value: string) {
  const field = useContext(FieldNameContext);
  if (label !== undefined) return { 'aria-label': `${label} ${value}` };
  return field && { id: field.controlId, 'aria-labelledby': `${field.labelId} ${field.controlId}` };
}

/** Attributes that name a group of choices. */
export function useGroupName(label?: string) {
  const field = useContext(FieldNameContext);
  return label === undefined ? { 'aria-labelledby': field?.labelId } : { 'aria-label': label };
}
