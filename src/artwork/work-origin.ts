/** Where a list of works comes from. */
export type WorkSource =
  'single' | 'search' | 'ranking' | 'library' | 'works' | 'profile' | 'favorites' | 'history';

/** The list in which a work was found: the service knows by it what stands beside the work. */
export interface WorkOrigin {
  readonly source: WorkSource;
  /** What the list was asked for with, without its page size. */
  readonly query: Readonly<Record<string, string>>;
}
