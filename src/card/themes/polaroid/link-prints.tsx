/*
 * Turns the links of a page into small tappable prints, then hangs them in rows, each under its
 * own line. The prints are built in one pass before they are divided, so tilt, delay and stamping
 * angle follow a link's place on the page.
 */
import { useAppScope } from '../../../app-scope.ts';
import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { tapCardSign } from '../../blocks/card-taps.ts';
import { CardLinkTile, linkAccent, linkLabel } from '../../blocks/link-tile.tsx';
import { IntroStampIn } from '../../intro/intro-entrances.tsx';
import type { CardPageProps } from '../frame/card-page-props.ts';
import { linksOn } from '../frame/page-parts.tsx';
import { HangingLine } from './hanging-line.tsx';
import css from './link-prints.module.css';
import { PolaroidFrame } from './polaroid-frame.tsx';

/**
 * Its length is also the number of prints on a string, so another tilt here would lengthen each
 * row.
 */
const tilts = [-6, 4, -2, 6] as const;

/** The links of a page as small photos. A string holds four of them. */
export function LinkPrints(props: Pick<CardPageProps, 'card' | 'page'>) {
  const app = useAppScope();
  // The delay grows from 1900 to 2020 over the first four prints and then stays there, so a long
  // list does not hold up the entrance.
  const prints = linksOn(props).map((link, index) => (
    <IntroStampIn
      key={link.id}
      delay={1900 + 40 * Math.min(index, 3)}
      angle={index % 2 === 0 ? 7 : -7}
      duration={260}
    >
      <Pressable
        class={css.print!}
        testId={`card-link-${link.id}`}
        onTap={() => tapCardSign(app, props.card, link)}
      >
        <PolaroidFrame
          tilt={tilts[index % tilts.length]!}
          width={70}
          isCompact
          photo={
            <span class={css.photo} style={{ background: linkAccent(link) }}>
              <CardLinkTile link={link} size={28} />
            </span>
          }
          caption={linkLabel(link)}
        />
      </Pressable>
    </IntroStampIn>
  ));
  // Six links make two strings, since 6 / 4 rounds up to 2: the first takes four prints and the
  // second the remaining two. Without links there is no string at all.
  const strings = Array.from({ length: Math.ceil(prints.length / tilts.length) }, (_, string) =>
    prints.slice(string * tilts.length, (string + 1) * tilts.length),
  );
  return strings.map((some, string) => (
    <div key={string} class={css.band}>
      <HangingLine class={css.line!} height={50} />
      <div class={css.prints}>{some}</div>
    </div>
  ));
}
