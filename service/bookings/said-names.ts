import { regionByName } from '../catalog/regions.ts';
import { characterTags, type Tag, tagPath } from '../catalog/tags.ts';
import type { OrderFields } from './ledger-records.ts';
import { agreed, type Message } from './message.ts';

/** A word. It ends before a day or time that touches it: "cn阿柚23号". */
const word = '([^\\s,，;:、。/|()!?~]+?)(?=\\d{1,2}[.:月日点号]\\d|[\\s,，;:、。/|()!?~]|$)';
/** No name: says that there is none, that it is not decided yet, or a price. */
const isNone = /^(?:[无没]|暂[无定]|[待未]定|还没|保密|不[方想用]|[¥￥]|\d+[元块])/;
/** No name, but a part of a sentence. */
const isSaying =
  /[的了吗呢吧啊你您我她他是也就这把自已都齐]|那(?:[个些边天种]|$)|^(?:[想每]|可以|大概|左右|之间|请|谢谢|第|从)|(?:拍|可以)$/;
const isName = (text: string) => [...text].length <= 12 && !isNone.test(text) && !isSaying.test(text);

/** Takes out the text after a label, such as "角色：嫦娥". In "三套服装 精修" the word 服装 is no label. */
export function takeLabelled(message: Message, labels: string): string | undefined {
  const label = `(?:(?:(?<![\\p{L}\\d])|(?<![a-z\\d])(?=cn))(?:${labels}) *(?:([:=-])|是)? *|(?:${labels}) *(?:([:=-])|是) *)`;
  const isMeant = ([, sign, same, text = '']: RegExpExecArray) =>
    (sign ?? same) ? !isNone.test(text) : isName(text);
  return message.take(new RegExp(label + word, 'iu'), isMeant)?.[3];
}

/** After "我叫" a name follows; "我是小白" may also say that somebody is new to this. */
export const takeIntroduced = (message: Message, verb: '叫' | '是'): string | undefined =>
  // Dictated messages have no punctuation: "我叫小雨我想约下周日".
  message.take(new RegExp(`我${verb}([\\p{L}\\d_]+?)(?=我|想|[^\\p{L}\\d_]|$)`, 'u'), ([, text = '']) =>
    isName(text),
  )?.[1];

/** A character whose name touches "cos" or "出". "第一次拍cos 请多关照" and "cos服" name nobody. */
const played = new RegExp(
  `(?:出的是|扮演|cos(?:play)?(?!play|er|[服装照圈正展委])|(?<!\\p{L})(?:我?[想要]?|\\S{0,4}[她他友象妹姐蜜])出(?![差门发来去片图场镜]))${word}`,
  'giu',
);

/** No character, but what is shot, worn or visited: "证件照", "汉服", "西湖", "拍cosplay". */
const isOther = /[照片景拍真服妆造礼展湖山路街馆店场城站寺桥园棚镇村岛]$|(?<![a-z])cos(?:play|er)?$/i;

const isCharacter = (text: string) =>
  /\p{L}./u.test(text) && isName(text) && !isOther.test(text) && !regionByName(text);

/** A character of the catalogue, or whatever the message calls it. */
export function readCharacter(
  message: Message,
  tags: readonly Tag[],
  isTerse: boolean,
  notes: string[],
): Partial<OrderFields> & { character_path?: { tag_id: number; name: string }[] } {
  const known = characterTags(tags).sort((a, b) => b.tag.name_zh.length - a.tag.name_zh.length);
  const labelled = takeLabelled(message, '角色名?');
  const ofSentence = message.takeAll(played).flatMap(([, text = '']) => (isCharacter(text) ? text : []));
  const names = [...new Set(known.map(({ tag }) => tag.name_zh))].filter((name) => message.takeText(name));
  const mentioned = [...ofSentence, ...names];
  const name = labelled ?? agreed(mentioned);
  const matches = known.filter(({ tag }) => tag.name_zh === name);
  const ofWork = matches.filter(({ path }) => path[0] !== undefined && message.takeText(path[0]));
  const [only, ...others] = ofWork.length > 0 ? ofWork : matches;
  if (only && others.length === 0) {
    const { tag_id, name_zh } = only.tag;
    return { character_text: name_zh, character_tag_id: tag_id, character_path: tagPath(tags, tag_id) };
  }
  if (only) notes.push('character_ambiguous');
  const text = !name && mentioned.length === 0 && isTerse ? unexplained(message) : name;
  return text === undefined ? {} : { character_text: text };
}

/** A number, or a remark such as "已付" or "尾款未付". */
const isRemark =
  /^(?:时间|日期|地[点址]|预算|拍摄费?|衣服|\S+\d号|[\d.,%¥￥]+|\S{0,2}[已未待没][付转收结]\S{0,2})$|[款金费图]/;
/** In a terse message the one word that nothing explains is the character. */
function unexplained({ words }: Message): string | undefined {
  const [only, ...more] = words.filter((one) => !isRemark.test(one));
  return only && more.length === 0 && isCharacter(only) ? only : undefined;
}
