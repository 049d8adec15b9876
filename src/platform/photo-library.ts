/** How much of the phone's photos the app may see. 'unavailable': there is no way to them but the system's picker. */
export type GalleryPermission = 'full' | 'limited' | 'denied' | 'unavailable';

/** A photo as the library lists it, without its file. */
export interface LibraryPhoto {
  /** Its place, such as "DCIM/Camera/IMG_1.jpg"; no other one has the same. */
  readonly path: string;
  readonly modifiedAt: number;
}

export interface PhotoLibrary {
  /** Whether the user can let the app see photos at all. As long as they haven't, `permission` is 'unavailable'. */
  readonly canChoose: boolean;
  permission(): Promise<GalleryPermission>;
  /** The user chooses which photos the app may see. Works only in a tap; cancelling changes nothing. */
  choose(): Promise<GalleryPermission>;
  /** The app sees no photos any more. */
  forget(): Promise<void>;
  /** The newest first. Fails when the app may not see them any more; after a tap the phone asks again. */
  list(): Promise<readonly LibraryPhoto[]>;
  /** `undefined` when the photo was deleted. */
  read(path: string): Promise<File | undefined>;
}
