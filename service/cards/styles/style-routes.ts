import { badRequest, type Call, get, notFound, post, type Route } from '../../core/area.ts';
import type { RepeatedSaves } from '../../core/repeated-saves.ts';
import { textOf } from '../../core/values.ts';
import type { CardDesk } from '../shown-card.ts';
import type { ApplyMode, CardPattern } from './card-pattern.ts';
import { StyleImports } from './style-imports.ts';
import { cardTemplates, describeTemplates } from './templates.ts';

function readMode(value: unknown): ApplyMode {
  if (value !== 'appearance' && value !== 'structure') throw badRequest('请选择套用的方式。');
  return value;
}

function templateOf(id: unknown): CardPattern {
  const template = cardTemplates.find((one) => one.id === textOf(id));
  if (!template) throw notFound('这个模板已经下架。');
  return template.pattern;
}

/** Styles that are ready to put on a card, and the way back. */
export function styleRoutes(desk: CardDesk, saves: RepeatedSaves): Route[] {
  const imports = new StyleImports(desk);
  const apply = (call: Call, pattern: CardPattern) =>
    saves.once(call, () => imports.apply(call.userId, pattern, readMode(call.body.mode)));
  return [
    get('/api/creator/templates', describeTemplates),
    post('/api/creator/templates/apply', (call) => apply(call, templateOf(call.body.id))),
  ];
}
