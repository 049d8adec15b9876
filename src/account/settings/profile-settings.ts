import { asJsonMap, asStringList, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { parseServiceTime } from './service-times.ts';

export interface ProfileSettings {
  /** By kind; kinds that are missing are switched on. */
  readonly notifications: Readonly<Record<string, boolean>>;
  readonly gender?: string;
  readonly bio: string;
  readonly identities: readonly string[];
  readonly favoritesPrivate: boolean;
  readonly tagPickerMode: string;
  readonly characterAvatars: boolean;
}

/** What the reply leaves out stays as in `known`. */
export function parseProfileSettings(
  reply: JsonObject,
  known: Partial<ProfileSettings> = {},
): ProfileSettings {
  const {
    notifications,
    gender = known.gender,
    bio = known.bio,
    identities = known.identities,
    favorites_private: favoritesPrivate = known.favoritesPrivate,
    tag_picker_mode: tagPickerMode = known.tagPickerMode,
    character_avatars: characterAvatars = known.characterAvatars,
  } = asJsonMap(reply.settings);
  const told = Object.entries(asJsonMap(notifications)).map(([kind, on]) => [kind, on !== false]);
  return {
    notifications: { ...known.notifications, ...Object.fromEntries(told) },
    gender: typeof gender === 'string' && gender !== '' ? gender : undefined,
    bio: typeof bio === 'string' ? bio : '',
    identities: asStringList(identities),
    favoritesPrivate: favoritesPrivate !== false,
    tagPickerMode: typeof tagPickerMode === 'string' ? tagPickerMode : 'initials',
    characterAvatars: characterAvatars !== false,
  };
}

/** The name after "@" that a user's page is found under, and whether it may change now. */
export interface HandleStatus {
  readonly handle: string;
  readonly canChange: boolean;
  readonly nextChangeAt?: Date;
}

export const parseHandleStatus = (reply: JsonObject): HandleStatus => ({
  handle: textOrEmpty(reply.handle),
  canChange: reply.can_change === true,
  nextChangeAt: parseServiceTime(reply.next_change_at),
});

/** What the user allows the service to do with their pictures. */
export interface PrivacyGrants {
  readonly trainingGranted: boolean;
  readonly overseasVisible: boolean;
  readonly overseasGranted: boolean;
  readonly photoLocationVisible: boolean;
  readonly photoLocationGranted: boolean;
  readonly texts: Readonly<Record<string, string>>;
}

/** The service's names of the three switches. A reply that lacks one does not hold the whole record. */
export const grantNames = ['training_granted', 'overseas_granted', 'photo_location_granted'] as const;

export const parsePrivacyGrants = (reply: JsonObject): PrivacyGrants => ({
  trainingGranted: reply.training_granted === true,
  overseasVisible: reply.overseas_visible === true,
  overseasGranted: reply.overseas_granted === true,
  photoLocationVisible: reply.photo_location_visible === true,
  photoLocationGranted: reply.photo_location_granted === true,
  texts: parseTexts(reply.texts),
});

export const parseTexts = (value: unknown): Readonly<Record<string, string>> =>
  Object.fromEntries(Object.entries(asJsonMap(value)).map(([key, text]) => [key, textOrEmpty(text)]));
