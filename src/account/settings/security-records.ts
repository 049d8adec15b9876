import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOr, textOrEmpty } from '../../values/json.ts';
import { parseServiceTime } from './service-times.ts';

export type ContactKind = 'phone' | 'email';

export interface ContactEntry {
  readonly masked: string;
  readonly verified: boolean;
  /** A number outside mainland China. */
  readonly foreign: boolean;
  /** Set after a code was sent to a new address: the seconds until another may be sent. */
  readonly pendingResendAfter?: number;
}

export interface ContactSettings {
  readonly phone: ContactEntry;
  readonly email: ContactEntry;
  readonly smsEnabled: boolean;
  readonly mailEnabled: boolean;
}

export const parseContactSettings = (reply: JsonObject): ContactSettings => ({
  phone: parseContactEntry(reply.phone),
  email: parseContactEntry(reply.email),
  smsEnabled: reply.sms_enabled === true,
  mailEnabled: reply.mail_enabled === true,
});

function parseContactEntry(value: unknown): ContactEntry {
  const { masked, verified, foreign, pending } = asJsonMap(value);
  const isPending = typeof pending === 'object' && pending !== null;
  return {
    masked: textOrEmpty(masked),
    verified: verified === true,
    foreign: foreign === true,
    pendingResendAfter: isPending ? jsonIntOr(asJsonMap(pending).resend_after, 0) : undefined,
  };
}

/** A country code. `dial` is sent back exactly as the service wrote it, with or without "+". */
export interface BindingDialCode {
  readonly dial: string;
  readonly name: string;
}

export const parseBindingDialCodes = (reply: JsonObject): readonly BindingDialCode[] =>
  asJsonMapList(reply.regions).map(({ dial, label, region }) => ({
    dial: textOrEmpty(dial) || '+86',
    name: textOrEmpty(label ?? region),
  }));

export interface DeletionStatus {
  readonly isPending: boolean;
  readonly isAllowed: boolean;
  readonly coolingDays: number;
  readonly remainingDays?: number;
  /** Where a code to confirm the request goes. */
  readonly phone: string;
  readonly smsEnabled: boolean;
}

export function parseDeletionStatus(reply: JsonObject): DeletionStatus {
  const { remaining_days: remainingDays } = asJsonMap(reply.pending);
  return {
    isPending: reply.status === 'pending',
    isAllowed: reply.allowed === true,
    coolingDays: jsonIntOr(reply.cooling_days, 15),
    remainingDays: typeof remainingDays === 'number' ? Math.trunc(remainingDays) : undefined,
    phone: textOrEmpty(reply.phone),
    smsEnabled: reply.sms_enabled === true,
  };
}

export interface SignedInDevice {
  readonly id: number;
  readonly type: string;
  readonly displayName: string;
  /** Signed in to the service's admin console, not to the app. */
  readonly isAdmin: boolean;
  readonly location: string;
  readonly lastSeenAt?: Date;
  /** The one that this app runs on. */
  readonly isCurrent: boolean;
}

export function parseSignedInDevice(device: JsonObject): SignedInDevice {
  const text = (key: string) => (typeof device[key] === 'string' ? (device[key] as string) : '');
  const system = [text('os'), text('browser')].filter((part) => part.trim() !== '').join(' · ');
  return {
    id: jsonIntOr(device.device_id, 0),
    type: text('type'),
    displayName: system || text('type_label') || '设备',
    isAdmin: device.scope === 'admin',
    location: text('location'),
    lastSeenAt: parseServiceTime(device.last_seen_at) ?? parseServiceTime(device.created_at),
    isCurrent: device.is_current === true,
  };
}
