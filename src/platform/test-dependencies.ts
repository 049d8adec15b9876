/*
 * Gives tests an app's surroundings in memory, so that they decide what the phone, the network and
 * other windows do. A `TestPhone` builds the dependencies around its own fields: calls of the app
 * land in lists and maps that the test reads, and the test changes fields or calls the listeners
 * in the sets to make something happen. Requests pass through `#send` to the `service` function,
 * whose answer becomes a reply or a fault.
 */
import type { CachedFile, CacheFolder } from './cache-folder.ts';
import type { AppDependencies } from './dependencies.ts';
import { type HttpReply, type HttpRequest, TransportFault, type TransportFaultKind } from './http-client.ts';
import {
  type Journal,
  JournalError,
  type JournalFault,
  type JournalOptions,
  type OpenJournal,
} from './journal.ts';
import type { SecureStorage } from './secure-storage.ts';
import type { UpdateService } from './update-service.ts';
import type { PageScript, WebPageCallbacks, WebView } from './web-view.ts';

/** What a test's service answers: a JSON value with a status, raw text, or a fault on the way. */
export type TestAnswer =
  | { readonly status?: number; readonly json: unknown }
  | { readonly status?: number; readonly text: string; readonly type?: string }
  | { readonly fault: TransportFaultKind };

export type TestService = (
  request: HttpRequest & { readonly json: unknown },
) => TestAnswer | Promise<TestAnswer>;

/** Secure storage in memory. */
export class TestStorage implements SecureStorage {
  readonly values = new Map<string, string>();
  /**
   * For each name the end of its latest action, on which the next one waits.
   */
  readonly #running = new Map<string, Promise<unknown>>();
  async read(key: string) {
    return this.values.get(key);
  }
  async write(key: string, value: string) {
    this.values.set(key, value);
  }
  async delete(key: string) {
    this.values.delete(key);
  }
  async keys(prefix: string) {
    return [...this.values.keys()].filter((key) => key.startsWith(prefix));
  }
  exclusive<T>(name: string, action: () => Promise<T>) {
    // Actions of one name form a chain, each starting when the one before has ended; other names
    // run independently. Even the first starts a microtask later, not within this call.
    const result = (this.#running.get(name) ?? Promise.resolve()).then(action);
    // The chain keeps a copy that can't fail: after a rejected promise, `then(action)` would skip
    // every later action. The caller still gets the failure through `result`.
    this.#running.set(
      name,
      result.catch(() => {}),
    );
    return result;
  }
}

/** A journal in memory. Phones that share one are windows of the same phone, or its app after a restart. */
export class TestJournal implements Journal {
  readonly entries = new Map<string, unknown>();
  /** The error for writing files. */
  fault: JournalFault | undefined;
  /** After so many more writes the app counts as killed: further ones never finish. */
  writesLeft = Number.POSITIVE_INFINITY;
  /**
   * The present opener, recognised by the identity of its object, so that one account opened twice
   * still counts as two owners.
   */
  #owner: { onLost(): void } | undefined;

  async open(account: string, { takesOver, onLost }: JournalOptions): Promise<OpenJournal | undefined> {
    if (this.#owner && !takesOver) return undefined;
    this.#owner?.onLost();
    const owner = { onLost };
    this.#owner = owner;
    // The space ends the account's name: without it, account 1 would also match the keys of
    // account 12. Accounts must therefore contain no space themselves.
    const own = `${account} `;
    const beginWrite = async () => {
      // Ownership is checked at each write, because a window that has lost the journal still holds
      // its `OpenJournal`. Reading stays possible for it.
      if (this.#owner !== owner) throw new JournalError('taken');
      // With `writesLeft` at 1, the first write sees 1 and passes, the second sees 0 and hangs. A
      // `delete` or `replace` counts as one write, however many keys it has. Infinity stays
      // infinite when reduced.
      if (this.writesLeft-- <= 0) await new Promise(() => {});
    };
    return {
      readAll: async () =>
        new Map(
          [...this.entries]
            .filter(([key]) => key.startsWith(own))
            .map(([key, value]) => [key.slice(own.length), value]),
        ),
      read: async (key) => this.entries.get(own + key),
      write: async (key, value) => {
        await beginWrite();
        // Concerns a value that is itself a `Blob`; other values are still written while the fault
        // is set. The attempt has already used up one of `writesLeft`.
        if (this.fault && value instanceof Blob) throw new JournalError(this.fault);
        // Stores a copy, so that later changes to the caller's object don't reach the journal.
        // Values that can't be cloned, such as functions, throw here.
        this.entries.set(own + key, structuredClone(value));
      },
      delete: async (keys) => {
        await beginWrite();
        for (const key of keys) this.entries.delete(own + key);
      },
      replace: async (keys, added) => {
        await beginWrite();
        // Deleting comes first, so a key in both lists ends up with its new value. Nothing is
        // awaited between the two loops, so no reader finds the change half done.
        for (const key of keys) this.entries.delete(own + key);
        for (const [key, value] of added) this.entries.set(own + key, structuredClone(value));
      },
      close: () => {
        // A window that closes after another has taken over must not take the journal from its new
        // owner.
        if (this.#owner === owner) this.#owner = undefined;
      },
    };
  }

  async isEmpty(account: string) {
    return ![...this.entries.keys()].some((key) => key.startsWith(`${account} `));
  }

  async keepOnly(account: string) {
    // A `Map` allows deleting the present key during its iteration; the remaining keys are still
    // visited.
    for (const key of this.entries.keys()) if (!key.startsWith(`${account} `)) this.entries.delete(key);
  }

  /** The app was killed: its window no longer has the journal open. */
  forgetWindow(): void {
    // `onLost` is not called, as a killed window can't hear it. The entries stay for the next
    // `open`, and a write that the old window still tries fails as 'taken'.
    this.#owner = undefined;
    this.writesLeft = Number.POSITIVE_INFINITY;
  }
}

/** A cache folder in memory. */
export class MemoryFolder implements CacheFolder {
  readonly files = new Map<string, { bytes: Uint8Array<ArrayBuffer>; modified: number }>();
  async read(name: string) {
    return this.files.get(name)?.bytes;
  }
  async write(name: string, file: Uint8Array<ArrayBuffer> | Blob) {
    const bytes = file instanceof Blob ? new Uint8Array(await file.arrayBuffer()) : file;
    // Grows with the number of files, not with the phone's clock: the first file gets 100, a
    // second name 101. The size is read before the file is added.
    this.files.set(name, { bytes, modified: this.files.size + 100 });
  }
  async list(): Promise<CachedFile[]> {
    return [...this.files].map(([name, file]) => ({
      name,
      size: file.bytes.length,
      modified: file.modified,
    }));
  }
  async delete(name: string) {
    this.files.delete(name);
  }
  async clear() {
    this.files.clear();
  }
}

/** A web view that loads nothing: the test plays its pages through the callbacks. */
export class TestWebView implements WebView {
  readonly callbacks: WebPageCallbacks;
  /** What it was told to do, in order. */
  readonly calls: string[] = [];
  position = 0;

  constructor(callbacks: WebPageCallbacks) {
    this.callbacks = callbacks;
  }
  get element() {
    return document.createElement('div');
  }
  load(url: URL, { replace = false } = {}) {
    // Replacing is recorded under another word than loading, so a test can tell whether a history
    // entry was meant to be added.
    this.calls.push(`${replace ? 'replace' : 'load'} ${url.href}`);
  }
  stop() {
    this.calls.push('stop');
  }
  goBack(steps = 1) {
    this.calls.push(`back ${steps}`);
  }
  runScript(script: PageScript) {
    this.calls.push(`run ${script.name}`);
  }
  close() {
    this.calls.push('close');
  }
}

/** A phone that takes packages, under a host without a newer build. */
const testUpdateService: UpdateService = {
  hasNewBuild: async () => false,
  loadNewBuild: async () => false,
  takesPackages: true,
  deletePackages: async () => {},
  checkSignature: async () => 'unknown',
  canInstall: async () => true,
  install: async () => true,
  openInstallSettings: async () => false,
};

/** A phone that a test drives: its clock, storage, lifecycle and the service behind its requests. */
export class TestPhone {
  /** Both clocks; `advance` moves them. */
  now = Date.parse('2026-05-01T10:00:00+08:00');
  readonly storage = new TestStorage();
  startNote = '';
  readonly cache = new MemoryFolder();
  readonly requests: (HttpRequest & { readonly json: unknown })[] = [];
  readonly copied: string[] = [];
  readonly resumed = new Set<() => void>();
  readonly focused = new Set<() => void>();
  readonly paused = new Set<() => void>();
  readonly networkBack = new Set<() => void>();
  isInForeground = true;
  isOnline = true;
  readonly back = new Set<() => void>();
  readonly links = new Set<(link: string) => void>();
  /** The link that would outlive a reload. */
  keptLink = '';
  readonly webViews: TestWebView[] = [];
  service: TestService;
  readonly deps: AppDependencies;

  /**
   * `changes` replaces whole dependencies and merges nothing: whoever changes one function of
   * `lifecycle` has to give all of `lifecycle`.
   */
  constructor(service: TestService = () => ({ json: { ok: true } }), changes: Partial<AppDependencies> = {}) {
    this.service = service;
    // An arrow function keeps the phone as `this`; inside the getters below, `this` would be the
    // object they belong to. The getters let the app see a field that the test changes later.
    const isInForeground = () => this.isInForeground;
    const isOnline = () => this.isOnline;
    this.deps = {
      service: { primary: new URL('https://www.tavlo.test'), alternate: new URL('https://tavlo.test') },
      pickImages: async () => [],
      canOpenPicker: () => true,
      pickFiles: async () => [],
      linkForOthers: (link) => link,
      createWebView: (callbacks) => {
        const view = new TestWebView(callbacks);
        this.webViews.push(view);
        return view;
      },
      secureStorage: this.storage,
      startNote: {
        read: () => this.startNote,
        write: (text) => {
          this.startNote = text;
        },
      },
      systemServices: {
        saveImage: async () => 'saved',
        saveFile: async () => 'saved',
        shareText: async () => false,
      },
      httpClient: { defaultUserAgent: 'Test', send: (request) => this.#send(request) },
      mediaAddress: (url) => url.href,
      cacheFolder: () => this.cache,
      clearWebCookies: async () => {},
      openExternalUrl: async () => true,
      clock: { now: () => this.now, elapsed: () => this.now },
      // Fixed, so that what depends on chance comes out the same in each run.
      random: () => 0.5,
      isTestRun: true,
      lifecycle: {
        get isInForeground() {
          return isInForeground();
        },
        onResumed: subscribe(this.resumed),
        onFocused: subscribe(this.focused),
        onPaused: subscribe(this.paused),
      },
      network: {
        get isOnline() {
          return isOnline();
        },
        onBack: subscribe(this.networkBack),
      },
      systemBack: { onBack: subscribe(this.back) },
      incomingLinks: {
        initialLink: async () => undefined,
        onLink: subscribe(this.links),
        keep: (link) => {
          this.keptLink = link;
        },
      },
      clipboard: {
        readText: async () => this.copied.at(-1),
        writeText: async (coming) => {
          const text = await coming;
          // An empty text is not recorded and gives `false`, so the last copied text stays
          // readable.
          if (text) this.copied.push(text);
          return text !== '';
        },
      },
      queryPermission: async () => undefined,
      openAppSettings: async () => false,
      closeApp: () => {},
      openCamera: async () => 'unsupported',
      vibrate: () => {},
      updateService: testUpdateService,
      unfinishedWork: {
        keepAwake: () => {},
        askBeforeLeaving: () => {},
        losses: [],
        leaveUnasked: (leave) => leave(),
      },
      journal: new TestJournal(),
      photoLibrary: {
        canChoose: false,
        permission: async () => 'unavailable',
        choose: async () => 'unavailable',
        forget: async () => {},
        list: async () => [],
        read: async () => undefined,
      },
      ...changes,
    };
  }

  advance(ms: number): void {
    // Changes what the clocks show and nothing else: timers set with `setTimeout` don't run
    // because of it.
    this.now += ms;
  }

  async #send(request: HttpRequest): Promise<HttpReply> {
    const text = request.body ? await new Blob([request.body]).text() : '';
    const isJson = request.headers['content-type']?.startsWith('application/json');
    // JSON is recognised by a header key in lower case. Such a request needs a body, because
    // parsing the empty text throws.
    const seen = { ...request, json: isJson ? JSON.parse(text) : undefined };
    // Stands after the body has been read, during which the request may be aborted; one aborted by
    // then is not listed in `requests`. No `await` follows before the listener is added, so no
    // abort slips through in between.
    request.signal?.throwIfAborted();
    this.requests.push(seen);
    const cancelled = new Promise<never>((_, reject) => {
      request.signal?.addEventListener('abort', () => reject(request.signal?.reason), { once: true });
    });
    // `service` is looked up at each request, so a test can exchange it midway. The race lets an
    // abort end a request whose answer never comes.
    const answer = await Promise.race([this.service(seen), cancelled]);
    // Only a fault on the way throws; an answer with an error status is returned as a normal
    // reply.
    if ('fault' in answer) throw new TransportFault(answer.fault);
    const isText = 'text' in answer;
    const body = new TextEncoder().encode(isText ? answer.text : JSON.stringify(answer.json));
    const type = isText ? (answer.type ?? 'text/html') : 'application/json';
    return {
      status: answer.status ?? 200,
      header: (name) => (name.toLowerCase() === 'content-type' ? type : undefined),
      readBody: async () => body,
      readBlob: async () => new Blob([body]),
    };
  }
}

/**
 * Being a set, the listeners hold the same function once, however often it is added, and the first
 * undo removes it.
 */
const subscribe =
  <T>(listeners: Set<T>) =>
  (listener: T) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };

/** An answer that the test gives later. */
export function deferred<T>() {
  // Both are replaced before `deferred` returns, since a promise runs its function at once. The
  // returned object must be made after that, or it would hold these empty functions.
  let resolve: (value: T) => void = () => {};
  let reject: (error: unknown) => void = () => {};
  const promise = new Promise<T>((done, fail) => {
    resolve = done;
    reject = fail;
  });
  return { promise, resolve, reject };
}
