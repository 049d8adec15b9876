/*
 * Builds the kit page from the section files beside it. Their modules are collected at load time,
 * turned into links and sections, and filtered by the hash, while the text size is set on the root
 * element. `LayerHost` wraps the page so that samples can open layers.
 */
import '../look/inter-font.css';
import '../look/design-tokens.css';
import { signal } from '@preact/signals';
import { type FunctionComponent, render } from 'preact';
import { ChipWrap, TextLinkButton } from '../inputs/buttons.tsx';
import { LayerHost } from '../layers/layers.tsx';
import css from './kit.module.css';

/** What each `*.section.tsx` of this folder exports: `title`, and its view as the default. */
interface KitSection {
  readonly title: string;
  readonly default: FunctionComponent;
}

/**
 * `eager` loads the modules together with this one, so the list is complete before the first
 * render.
 */
const modules = import.meta.glob<KitSection>('./*.section.tsx', { eager: true });
/**
 * './buttons.section.tsx' loses its first two characters and its ending, which leaves the id
 * 'buttons'.
 */
const sections = Object.entries(modules).map(([file, { title, default: View }]) => ({
  id: file.slice(2, -'.section.tsx'.length),
  title,
  View,
}));

/** `#buttons` shows one section alone, `?text=2` doubles the text. */
const only = signal('');
/**
 * An empty hash gives '', which the filter takes as all sections.
 */
const readAddress = () => {
  only.value = location.hash.slice(1);
};
const setTextSize = (times: string) => {
  document.documentElement.style.fontSize = `${Number(times) * 100}%`;
};

function Kit() {
  return (
    <main class={css.page}>
      <ChipWrap>
        {sections.map(({ id, title }) => (
          <a key={id} class={css.link} href={only.value === id ? '#' : `#${id}`}>
            {title}
          </a>
        ))}
        {['1', '1.3', '2'].map((times) => (
          <TextLinkButton key={times} label={`× ${times}`} onTap={() => setTextSize(times)} />
        ))}
      </ChipWrap>
      {sections
        .filter(({ id }) => !only.value || only.value === id)
        .map(({ id, title, View }) => (
          <section key={id}>
            <h2 class={css.title}>{title}</h2>
            <View />
          </section>
        ))}
    </main>
  );
}

// Called once by hand, because loading a page fires no `hashchange`.
readAddress();
addEventListener('hashchange', readAddress);
setTextSize(new URLSearchParams(location.search).get('text') ?? '1');
render(
  <LayerHost>
    <Kit />
  </LayerHost>,
  document.body,
);
