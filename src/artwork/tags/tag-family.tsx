import type { ComponentChildren } from 'preact';
import css from './tag-family.module.css';

// A family is a root of the catalogue with all below it. The elements around these set its colour as
// `--family`.

export const TagFamilyName = ({ name }: { name: string }) => <span class={css.name}>{name}</span>;

/** The children of a tag that was chosen. */
export const TagLevel = ({ children }: { children: ComponentChildren }) => (
  <div class={css.level}>{children}</div>
);
