/** How much of the phone's photos the app may see. 'unavailable': there is no way to them but the system's picker. */
export type GalleryPermission = 'full' | 'limited' | 'denied' | 'unavailable';

/** A photo as the library lists it: its file is read when it is wanted. */
export interface LibraryPhoto {
  /** Its place, such as "DCIM/Camera/IMG_1.jpg"; no other one has the same. */
  readonly path: string;
  readonly modifiedAt: number;
}

export interface PhotoLibrary {
  permission(): Promise<GalleryPermission>;
  /** The user says which photos the app may see. Needs a tap; whoever turns back changes nothing. */
  choose(): Promise<GalleryPermission>;
  /** The newest first. Fails when the app may not see them any more; after a tap the phone asks again. */
  list(): Promise<readonly LibraryPhoto[]>;
  /** Nothing when the photo has gone. */
  read(path: string): Promise<File | undefined>;
}
