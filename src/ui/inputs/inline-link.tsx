import type { ComponentChildren, CSSProperties } from 'preact';

interface InlineLinkProps {
  readonly class?: string;
  readonly style?: CSSProperties;
  readonly onOpen: () => void;
  readonly children: ComponentChildren;
}

/** A link in running text: unlike a button it breaks with the lines around it. */
export function InlineLink({ onOpen, children, ...look }: InlineLinkProps) {
  return (
    <a
      {...look}
      role="link"
      tabIndex={0}
      // biome-ignore lint/a11y/useValidAnchor: the browser would follow an address itself, out of the app.
      onClick={onOpen}
      onKeyDown={({ key }) => key === 'Enter' && onOpen()}
    >
      {children}
    </a>
  );
}
