import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { showSnackMessage } from '../../ui/messages.tsx';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { generalFailure, LedgerPageState, type LedgerScope } from '../frame/ledger-page-state.ts';
import { SessionMemory } from '../frame/session-memory.ts';
import { TasksApi } from './tasks-api.ts';

const taskKindFilter = new SessionMemory('');
const taskEventFilter = new SessionMemory('');

const doneTexts: Readonly<Record<string, string>> = {
  shoot: '已标为“已拍摄”',
  retouch: '已标为“已修图”',
  deliver: '已标为“已交付”',
  balance: '已记“已收尾款”',
  todo: '待办已完成',
};
const undoMs = 5000;
/** A ticked row stays in sight for a moment. */
const reloadPauseMs = 250;

/** What there is to do now, as the service reckons it from the ledger. */
export class TaskListState extends LedgerPageState<JsonObject> {
  readonly #api: TasksApi;
  readonly #session: AppScope['session'];
  readonly #kind: ReturnType<typeof signal<string>>;
}
