// The kinds of notifications. The app and the service both read them here.

export const notificationCategories = ['engagement', 'follows', 'reminders', 'alerts'] as const;
export type NotificationCategory = (typeof notificationCategories)[number];

interface KindRecord {
  /** Events of one category are listed and marked as read together. */
  readonly category: NotificationCategory;
  /** The number in the service's summary that tells how many are unread. */
  readonly counter: string;
}

/** What other users do. */
const deeds = {
  like: { category: 'engagement', counter: 'likes' },
  favorite: { category: 'engagement', counter: 'favorites' },
  follow: { category: 'follows', counter: 'follows' },
  queue_share: { category: 'follows', counter: 'queue_shares' },
} satisfies Record<string, KindRecord>;
export type DeedKind = keyof typeof deeds;

/** Messages of the service itself. */
const messages = {
  /** Its number is a total: the reminders of the booking ledger are among them. */
  tag_reminder: { category: 'reminders', counter: 'reminders' },
  booking_reminder: { category: 'reminders', counter: 'booking_reminders' },
  photo_alert: { category: 'alerts', counter: 'photo_alerts' },
} satisfies Record<string, KindRecord>;
export type MessageKind = keyof typeof messages;

export type NotificationKind = DeedKind | MessageKind;

export const notificationKinds = Object.entries<KindRecord>({ ...deeds, ...messages }).map(
  ([kind, record]) => ({ kind: kind as NotificationKind, ...record }),
);

/** What is known for a kind; nothing for one that came after this version. */
export const ofKind = <Value>(values: Readonly<Record<string, Value>>, kind: string): Value | undefined =>
  Object.hasOwn(values, kind) ? values[kind] : undefined;
