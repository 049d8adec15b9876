import { asJsonMap, type JsonObject, jsonIntOrNull, jsonToDouble, textOrEmpty } from '../../values/json.ts';

/** How full the user's private library is, and how long it stays. */
export interface LibraryStatus {
  /** The membership has run out. */
  readonly isExpired: boolean;
  readonly count: number;
  /** How much of the room is used, from 0 to 100. */
  readonly percent: number;
  /** The used room in GB, as the service writes it. */
  readonly usedText: string;
  readonly limitText: string;
  readonly canUpload: boolean;
  /** When the library is deleted, in seconds since 1970; 0 when the service doesn't say so. */
  readonly purgeDueAt: number;
}

export function readLibraryStatus(reply: JsonObject): { status: LibraryStatus } {
  const status = asJsonMap(reply.status);
  return {
    status: {
      isExpired: textOrEmpty(status.state) === 'expired',
      count: jsonIntOrNull(status.count) ?? 0,
      percent: Math.min(Math.max(jsonToDouble(status.percent), 0), 100),
      usedText: textOrEmpty(status.used_text),
      limitText: textOrEmpty(status.limit_text),
      canUpload: status.can_upload === true,
      purgeDueAt: jsonIntOrNull(status.purge_due_at) ?? 0,
    },
  };
}
