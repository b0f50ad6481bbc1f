import type { Caller } from './channels';
import type { SignedAdminApi } from './cloud/signedAdminApi';
import type { CurrentAccount } from './gateway/currentAccount';
import type { Installation } from './installation';
import type { HostStorage } from './storage/hostStorage';

/** Folders that the host works with, all absolute. */
export interface HostPaths {
  userData: string;
  /** The browser's profile folder: the pages' databases and every cache of theirs lie in it. */
  browserProfile: string;
  documents: string;
  downloads: string;
  /** Work files of running jobs. It is emptied when the host starts. */
  jobs: string;
  /** Where the application itself is installed; nothing is ever stored there. */
  install: string;
  /** The built pages. */
  pages: string;
}

export interface BrowserFacts {
  /** The version of the engine that shows the pages. */
  version: string;
  gpuFeatureStatus: Record<string, string>;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

/** The desktop's services to the host. `host/shell` is the only place that knows how they are done. */
export interface Desktop {
  /** Answers nothing when the user cancelled. */
  chooseFolder(
    caller: Caller,
    options: { title?: string; isForSaving?: boolean },
  ): Promise<string | undefined>;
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
  /**
   * A small window over the main one that shows an outside page, without any access to the host. It stays hidden until
   * `show`. Rejects where no window can be opened.
   */
  openGuestWindow(options: GuestWindowOptions): Promise<GuestWindow>;
  /** Rejects without a window. */
  emptyBrowserCache(): Promise<void>;
  /** Rejects without a window. */
  describeBrowser(): Promise<BrowserFacts>;
  quit(): void;
}

export interface GuestWindowOptions {
  title: string;
  width: number;
  height: number;
  /** The page is about to go there, by a link, a script or a redirect; false stops it. */
  allowNavigation(address: string): boolean;
  onLoaded(): void;
  onTitle(title: string): void;
  /** The main document couldn't be loaded: the browser's own name for the reason, such as "net::ERR_TIMED_OUT". */
  onLoadFailed(reason: string, address: string): void;
  /** The user closed it. */
  onClosed(): void;
}

export interface GuestWindow {
  /** Rejects when the address can't be loaded at all. */
  load(address: string): Promise<void>;
  show(): void;
  close(): void;
}

/** The services for the handler families, which read them at call time, so that a change applies at once. */
export interface HostServices {
  paths: HostPaths;
  /** The storage root and the media in it. */
  storage: HostStorage;
  installation: Installation;
  /** The application's version. */
  version: string;
  /** The signed calls to the admin back end: `createSignedAdminApi`. */
  adminApi: SignedAdminApi;
  /** Whose requests the host makes: `createCurrentAccount`. */
  account: CurrentAccount;
  desktop: Desktop;
  /** Fails with a text that names the platform when there is none. */
  getFfmpegPath(): string;
  getYtDlpPath(): string | undefined;
  /** The open pages: one studio can show in several windows and tabs. */
  openPages(): Caller[];
  /** Sends news to every open page. */
  tellPages: Caller['push'];
}
