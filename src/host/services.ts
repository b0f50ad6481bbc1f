import type { Caller } from './channels';
import type { Installation } from './installation';
import type { HostStorage } from './storage/hostStorage';

/** Folders that the host works with, all absolute. */
export interface HostPaths {
  userData: string;
  documents: string;
  downloads: string;
  temp: string;
  /** Where the application itself is installed; nothing is ever stored there. */
  install: string;
  /** The built pages. */
  pages: string;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

/** What the desktop does for the host. `host/shell` is the only place that knows how. */
export interface Desktop {
  /** Nothing when the user cancelled. */
  chooseFolder(caller: Caller, options: { title?: string; startAt?: string }): Promise<string | undefined>;
  chooseSaveFile(
    caller: Caller,
    options: { title?: string; suggestedPath?: string; filters?: FileFilter[] },
  ): Promise<string | undefined>;
  /** Opens a file or folder with the program that the system has for it. */
  openPath(path: string): Promise<void>;
  revealInFolder(path: string): Promise<void>;
  /** Opens an address in the system's browser or mail program. The caller has tested its scheme. */
  openAddress(address: string): Promise<void>;
  /** The clipboard's picture as PNG bytes. */
  readClipboardImage(): Promise<Uint8Array | undefined>;
  writeClipboardImage(png: Uint8Array): Promise<void>;
  readClipboardFiles(): Promise<string[]>;
  quit(): void;
}

/** What the host hands to its handler families. They read it at call time, so that a change applies at once. */
export interface HostServices {
  paths: HostPaths;
  /** The storage root and the media in it. */
  storage: HostStorage;
  installation: Installation;
  desktop: Desktop;
  /** Fails with a text that names the platform when there is none. */
  getFfmpegPath(): string;
  getYtDlpPath(): string | undefined;
  /** The page of the main window; without a window, the open page that was last used. */
  mainPage(): Caller | undefined;
}
