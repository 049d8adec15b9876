/*
 * Builds a caption from fixed phrases, without calling any service. The platform's habits decide
 * how titles are dressed and where sentences and hashtags are cut off, the voices supply the
 * wording, and the subject supplies the names. The result depends on the order alone, so equal
 * orders give equal captions. captionText then joins the parts, with the first title, into one
 * text to copy.
 */
import { isLonger } from '../core/values.ts';
import { type Aspect, evenFocus, type Focus, type PlatformKey, type StyleKey } from './caption-options.ts';
import type { Subject } from './subject.ts';
import { details, voices } from './voices.ts';

export interface CaptionOrder {
  readonly subject: Subject;
  readonly platform: PlatformKey;
  readonly titleStyle: StyleKey;
  readonly bodyStyle: StyleKey;
  readonly note: string;
  /** The names of those who took part, by role; without empty ones. */
  readonly credits: readonly (readonly [role: string, name: string])[];
  /** How many pictures the post has. */
  readonly count: number;
  /** Only for texts by the AI. */
  readonly focus?: Focus;
}

export interface Caption {
  readonly titles: readonly string[];
  readonly body: string;
  readonly credits_line: string;
  readonly hashtags: readonly string[];
  /** Contact data was removed from the note. */
  readonly filtered: boolean;
}

interface PlatformHabits {
  /**
   * Gets the whole subject, because some platforms add a story or a look to the title.
   */
  readonly title: (title: string, subject: Subject) => string;
  readonly mostTags: number;
  /** Separates the sentences. */
  readonly joiner: string;
  /**
   * Counts entries of the list in writeCaption, so a note of several sentences counts as one.
   */
  readonly mostSentences: number;
}

const habits: Readonly<Record<PlatformKey, PlatformHabits>> = {
  xiaohongshu: {
    title: (title, { stories }) => (stories[0] ? `${title}｜${stories[0]}` : title),
    mostTags: 8,
    joiner: '\n',
    mostSentences: 9,
  },
  bilibili: {
    // The bracket is never empty: it takes the first story, else the first look, else 摄影.
    title: (title, { stories, looks }) => `【${stories[0] ?? looks[0] ?? '摄影'}】${title}`,
    mostTags: 10,
    joiner: '',
    mostSentences: 12,
  },
  douyin: { title: (title) => title, mostTags: 5, joiner: '', mostSentences: 3 },
};

/** Phone numbers and the like, which are removed from posts. */
const contact = /\d{7,}/g;

/**
 * Adds a full stop unless the text is empty or already ends in a mark, so that the note doesn't
 * run into the next sentence where the joiner is empty.
 */
const sentence = (text: string) => (text === '' || /[。！？!?.…~～]$/.test(text) ? text : `${text}。`);

/** The note's first sentence; empty when it is too long for a title. */
function firstSentence(note: string): string {
  // A note that starts with a mark gives an empty first part, and the caller then uses its own
  // fallback.
  const [first = ''] = note.split(/[。！？!?…~～\n]/);
  return isLonger(first.trim(), 16) ? '' : first.trim();
}

export function writeCaption(order: CaptionOrder): Caption {
  const { subject, platform, credits, count, focus = evenFocus } = order;
  const { title, mostTags, joiner, mostSentences } = habits[platform];
  // The cleaned note is used from here on. Both sides are trimmed when filtered is worked out, so
  // outer spaces alone don't count as removed contact data.
  const note = order.note.replace(contact, '').trim();
  const who = subject.characters.join('、') || firstSentence(note) || '这一组';
  const names: Readonly<Record<Aspect, string>> = {
    role: subject.characters.join('、'),
    scene: subject.scenes.join('、'),
    pose: subject.poses.join('、'),
    look: subject.looks.join('、'),
  };
  const voice = voices[order.bodyStyle];
  // Aspects without names or with focus 0 drop out, and the rest go by falling focus. With role 1,
  // scene 2, pose 0 and look 2 the order is scene, look, role, since the sort keeps equal ones in
  // the order of names.
  const aspects = (Object.keys(names) as Aspect[])
    .filter((aspect) => names[aspect] !== '' && focus[aspect] > 0)
    .sort((a, b) => focus[b] - focus[a]);
  // The order matters because the list is cut from the end, after empty entries are gone. On
  // douyin, with its 3 sentences, a note and two aspects leave no room for the picture count and
  // the ending.
  const sentences = [
    sentence(note),
    ...aspects.flatMap((aspect) => [
      voice.says[aspect](names[aspect]),
      ...(focus[aspect] > 1 ? [details[aspect](names[aspect])] : []),
    ]),
    count > 1 ? `一共 ${count} 张。` : '',
    voice.end,
  ];
  // The most specific names come first, since the limit cuts from the end; 摄影 is the first to go.
  // Duplicates are removed before the cut and take up no place.
  const tags = [subject.characters, subject.stories, subject.scenes, subject.looks, ['摄影']].flat();
  return {
    titles: voices[order.titleStyle].titles.map((say) =>
      title(say(who, subject.scenes[0] ?? '镜头'), subject),
    ),
    body: sentences.filter(Boolean).slice(0, mostSentences).join(joiner),
    credits_line: credits.map(([role, name]) => `${role}：${name}`).join(' ｜ '),
    hashtags: [...new Set(tags.map((tag) => tag.replace(/[\s·#]+/g, '')))].slice(0, mostTags),
    filtered: note !== order.note.trim(),
  };
}

/** The whole post as one text. */
export const captionText = ({ titles, body, credits_line, hashtags }: Caption): string =>
  [titles[0], body, credits_line, hashtags.map((tag) => `#${tag}`).join(' ')].filter(Boolean).join('\n\n');
