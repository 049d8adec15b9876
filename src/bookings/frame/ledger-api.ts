import { type ApiClient, decodeReply } from '../../net/api-client.ts';
import { asJsonMap, jsonIntOrNull } from '../../values/json.ts';

const workbookType = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

/** A workbook is a zip file; a web page in its place must not reach the user's downloads. */
const isWorkbook = (bytes: Uint8Array) => bytes[0] === 0x50 && bytes[1] === 0x4b;

/** What concerns the ledger as a whole. */
export class LedgerApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  async markIntroSeen(): Promise<void> {
    await this.#client.requestJson('POST', '/api/bookings/intro');
  }

  /** Deletes everything but to-dos and free days; tells how much of each kind there was. */
  async clearAllBookings(confirmation: string) {
    const body = { confirm: confirmation };
    const reply = await this.#client.requestJson('POST', '/api/bookings/clear', { body });
    const cleared = asJsonMap(reply.cleared);
    return {
      events: jsonIntOrNull(cleared.booking_events) ?? 0,
      orders: jsonIntOrNull(cleared.bookings) ?? 0,
      expenses: jsonIntOrNull(cleared.booking_expenses) ?? 0,
    };
  }

  /** The whole ledger as a workbook; nothing when the service sent something else. */
  downloadEventsExport(): Promise<Uint8Array<ArrayBuffer> | undefined> {
    // Making the workbook takes the service longer than an ordinary reply.
    const client = this.#client.withTimeout(60_000);
    return client.withSession(
      async (token) => {
        const reply = await client.send({
          method: 'GET',
          url: client.hosts.apiUri('/api/bookings/export.xlsx'),
          headers: client.headers({ accept: workbookType }, token),
        });
        if (reply.status !== 200) decodeReply(reply);
        return isWorkbook(reply.bytes) ? reply.bytes : undefined;
      },
      { allowAnonymous: true },
    );
  }
}
