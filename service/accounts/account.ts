import { type Agreed, currentAgreements } from './agreements.ts';
import type { StoredPassword } from './passwords.ts';

export interface Phone {
  readonly dial: string;
  readonly number: string;
}

/** A feature that an account may not use for a while, or for good. */
export interface Restriction {
  readonly eventId: number;
  readonly feature: 'upload' | 'report';
  readonly label: string;
  /** In milliseconds; `null` when it has no end. */
  readonly expiresAt: number | null;
}

export const watermarks = ['none', 'nickname', 'id'] as const;
export type Watermark = (typeof watermarks)[number];

export interface Preferences {
  notifications: Record<string, boolean>;
  favoritesPrivate: boolean;
  characterAvatars: boolean;
  tagPickerMode: 'initials' | 'search';
  language: string;
  training: boolean;
  overseas: boolean;
  photoLocation: boolean;
  shootingParamsPublic: boolean;
  watermark: Watermark;
  /** Whether the upload screen has asked for these settings. */
  uploadPromptSeen: boolean;
  /** Whether it has asked for the photos' location, which came later than the others. */
  locationPromptSeen: boolean;
}

/** One user. Times are in milliseconds. */
export interface Account {
  readonly id: number;
  readonly createdAt: number;
  handle: string;
  handleChangedAt: number;
  /** Handles given up earlier; their addresses still lead here. */
  formerHandles: string[];
  displayName: string;
  avatarUrl: string;
  gender: string;
  bio: string;
  identities: string[];
  regions: string[];
  regionsPublic: boolean;
  regionEdits: number[];
  phone: Phone | null;
  email: string;
  /** A new phone number and e-mail address, until the code sent there is entered. */
  pendingPhone: Phone | null;
  pendingEmail: string;
  /** Creators of the sample works have none and can't sign in. */
  password: StoredPassword | null;
  /** When somebody has tried to sign in with a wrong one. */
  wrongPasswords: number[];
  /** The same on the page for appeals, which also takes the handle that everybody can see. */
  wrongAtAppeals: number[];
  profileDone: boolean;
  agreed: Agreed;
  banned: boolean;
  restrictions: Restriction[];
  deletionAskedAt: number | null;
  preferences: Preferences;
}

export type AccountFields = Partial<Omit<Account, 'preferences'>> & { preferences?: Partial<Preferences> };

/** An account with these fields; what they leave out starts as it does for everybody. */
export function newAccount(id: number, createdAt: number, fields: AccountFields): Account {
  return {
    id,
    createdAt,
    handle: `tavlo${id}`,
    handleChangedAt: 0,
    formerHandles: [],
    displayName: '',
    avatarUrl: '',
    gender: '',
    bio: '',
    identities: [],
    regions: [],
    regionsPublic: true,
    regionEdits: [],
    phone: null,
    email: '',
    pendingPhone: null,
    pendingEmail: '',
    password: null,
    wrongPasswords: [],
    wrongAtAppeals: [],
    profileDone: true,
    agreed: currentAgreements(),
    banned: false,
    restrictions: [],
    deletionAskedAt: null,
    ...fields,
    preferences: {
      notifications: {},
      favoritesPrivate: true,
      characterAvatars: true,
      tagPickerMode: 'initials',
      language: 'zh',
      training: false,
      overseas: false,
      photoLocation: false,
      shootingParamsPublic: true,
      watermark: 'none',
      uploadPromptSeen: false,
      locationPromptSeen: false,
      ...fields.preferences,
    },
  };
}
