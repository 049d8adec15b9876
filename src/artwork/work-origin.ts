/** Where a list of works comes from. */
export type WorkSource =
  'single' | 'search' | 'ranking' | 'library' | 'works' | 'profile' | 'favorites' | 'history';

/** The list in which a work was found: the service knows by it what stands beside the work. */
export interface WorkOrigin {
  readonly source: WorkSource;
  /** The parameters with which the list was requested, without its page size. */
  readonly query: Readonly<Record<string, string>>;
}
