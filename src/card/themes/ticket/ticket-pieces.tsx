import { interTextStyle } from '../../../ui/look/text-styles.ts';
import css from './ticket-pieces.module.css';

const tagStyle = interTextStyle(16, { weight: 900, colour: '#2B1F66' });

/** The owner's first tags, as the boxes that a pass has for gate and seat. */
export function TicketTagRow({ tags }: { tags: readonly string[] }) {
  return (
    <ul class={css.tags}>
      {tags.slice(0, 3).map((tag, index) => (
        <li key={index} style={tagStyle}>
          {tag}
        </li>
      ))}
    </ul>
  );
}

/** The line along which a ticket tears, between its two notches. */
export const TicketPerforation = () => <div class={css.perforation} />;

export const TicketBarcode = () => (
  <div class={css.barcode}>
    {Array.from({ length: 14 }, (_, bar) => (
      <i key={bar} />
    ))}
  </div>
);
