import type { MusicWork } from '../model/musicWork';
import type { PlayMode } from './playerMemory';

export type MusicPage = 'create' | 'remix' | 'lib';
export type WallView = 'session' | 'history';
export type LibraryFilter = 'all' | 'create' | 'remix';
export type LibrarySort = 'new' | 'name' | 'dur';

export interface PlayerState {
  id: string | null;
  playing: boolean;
  mode: PlayMode;
  /** From 0 to 1. */
  volume: number;
  muted: boolean;
  /** Where the song goes on when it is loaded next, in seconds. */
  resumeAt?: number;
}

export type WorkbenchModal =
  { kind: 'intro' } | { kind: 'pickRef' } | { kind: 'insert' | 'stems' | 'lyrics' | 'delete'; id: string };

/** Asks the composer once to fill its draft. */
export type Prefill = { nonce: number; sourceId: string } | { nonce: number; record: MusicWork };

/** Replaced as a whole on every change. It holds no playing time and no clock: the workbench would redraw with them. */
export interface MusicWorkbenchState {
  page: MusicPage;
  wallView: WallView;
  openedAt: number;
  selectedId: string | null;
  drawerOpen: boolean;
  renamingId: string | null;
  remixSourceId: string | null;
  prefill: Prefill | null;
  libQuery: string;
  libFilter: LibraryFilter;
  libSort: LibrarySort;
  player: PlayerState;
  modal: WorkbenchModal | null;
  /** Songs that were being made while this workbench was open. */
  sessionIds: ReadonlySet<string>;
}

export interface MusicWorkbenchActions {
  setPage(page: MusicPage): void;
  setWallView(view: WallView): void;
  select(id: string | null): void;
  openDrawer(id: string): void;
  closeDrawer(): void;
  startRename(id: string): void;
  endRename(): void;
  remixFrom(id: string): void;
  setRemixSource(id: string | null): void;
  reEdit(record: MusicWork): void;
  play(id: string): void;
  togglePlay(): void;
  setPlaying(playing: boolean): void;
  toggleMute(): void;
  setVolume(volume: number): void;
  /** Called when the slider is let go. */
  commitVolume(): void;
  cycleMode(): void;
  stopPlayer(): void;
  openModal(modal: WorkbenchModal): void;
  closeModal(): void;
  setLibQuery(text: string): void;
  setLibFilter(filter: LibraryFilter): void;
  setLibSort(sort: LibrarySort): void;
}
