export interface QueueItem {
  readonly image_id: string;
  reference_type: string;
}

/** What is planned for the shoot: the fields of a form. */
export interface PlanFields {
  readonly shoot_date: string;
  readonly placeId: number | null;
  readonly character: string;
  readonly costume: string;
  readonly props: readonly { readonly text: string; readonly done: boolean }[];
  readonly notes: string;
}

/** A link that shows the plan to everybody who has it. */
export interface PlanShare {
  /** The link itself is told once and kept nowhere. */
  readonly tokenHash: string;
  readonly userId: number;
  readonly days: number;
  /** When the link expires, in milliseconds. */
  readonly expiresAt: number;
}

export interface ShootPlan {
  /** Counts the saves. */
  revision: number;
  fields: PlanFields;
  share: PlanShare | null;
  /** The AI's advice, and a hash of the plan and pictures that it was given for. */
  polished: { readonly basis: string; readonly items: readonly string[] } | null;
}

/** Works that somebody gathers for a shoot, alone or with others. */
export interface Queue {
  readonly queue_id: number;
  readonly ownerId: number;
  name: string;
  /** With whom the owner shares it, and since when. */
  members: { readonly userId: number; readonly at: number }[];
  items: QueueItem[];
  updated_at: string;
  /** Exists once the plan was saved or shared. */
  plan?: ShootPlan;
}
