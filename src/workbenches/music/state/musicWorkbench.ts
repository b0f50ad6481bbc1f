/*
 * Holds the state of one open workbench in a zustand store, with the actions that change it.
 * Components read the state through useMusicWorkbenchState and call actions; each action stores a
 * changed copy, which redraws the readers. Play mode, loudness and the last song are read from
 * playerMemory at the start. The actions here write back mode and loudness, while the playing
 * place is left to the playback hook.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { clampUnit } from '@/common/numbers';
import type { MusicWork } from '../model/musicWork';
import {
  nextPlayMode,
  type PlayMode,
  readLastPlayed,
  readLoudness,
  readPlayMode,
  rememberLoudness,
  rememberPlayMode,
} from './playerMemory';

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
  /**
   * In milliseconds; trackSession compares it with the time a song was created.
   */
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

/**
 * A restored song waits paused, whatever it did before. With no song or a place of 0, `resumeAt`
 * is left out, since spreading null or false adds nothing.
 */
function restoredPlayer(): PlayerState {
  const last = readLastPlayed();
  return {
    id: last?.id ?? null,
    playing: false,
    mode: readPlayMode(),
    ...readLoudness(),
    ...(last && last.pos > 0 && { resumeAt: last.pos }),
  };
}

const initialState = (page: MusicPage): MusicWorkbenchState => ({
  page,
  wallView: 'history',
  openedAt: Date.now(),
  selectedId: null,
  drawerOpen: false,
  renamingId: null,
  remixSourceId: null,
  prefill: null,
  libQuery: '',
  libFilter: 'all',
  libSort: 'new',
  player: restoredPlayer(),
  modal: null,
  sessionIds: new Set(),
});

/**
 * Renaming takes place in the drawer, so closing it ends the renaming too.
 */
const closedDrawer = { selectedId: null, drawerOpen: false, renamingId: null };

/** The state of one open workbench. */
function createMusicWorkbench(page: MusicPage) {
  const store = createStore<MusicWorkbenchState>(() => initialState(page));
  const set = (changes: Partial<MusicWorkbenchState>) => store.setState(changes);
  const player = () => store.getState().player;
  // setState merges the top level alone, so the player has to be rebuilt whole or its other fields
  // would be lost.
  const setPlayer = (changes: Partial<PlayerState>) => set({ player: { ...player(), ...changes } });
  // A rising number makes two requests for the same song differ, so the second can be told from
  // the first.
  const nextNonce = () => (store.getState().prefill?.nonce ?? 0) + 1;
  // The volume to return to when the sound is turned on from 0. It starts at 1 if the stored
  // volume is 0.
  let lastLoudVolume = player().volume || 1;
  rememberLoudness(player());

  const actions = {
    setPage: (next: MusicPage) => set({ page: next }),
    setWallView: (wallView: WallView) => set({ wallView }),
    select: (selectedId: string | null) => set({ selectedId }),
    // Opening a song ends a renaming that was under way on another.
    openDrawer: (id: string) => set({ selectedId: id, drawerOpen: true, renamingId: null }),
    closeDrawer: () => set(closedDrawer),
    startRename: (id: string) => set({ selectedId: id, drawerOpen: true, renamingId: id }),
    endRename: () => set({ renamingId: null }),
    remixFrom: (id: string) =>
      set({
        ...closedDrawer,
        page: 'remix',
        remixSourceId: id,
        prefill: { nonce: nextNonce(), sourceId: id },
      }),
    setRemixSource: (remixSourceId: string | null) => set({ remixSourceId }),
    // A record that isn't a remix, or lacks its remix details, leaves the chosen remix source
    // untouched.
    reEdit: (record: MusicWork) =>
      set({
        page: record.kind === 'remix' ? 'remix' : 'create',
        ...(record.kind === 'remix' && record.remix && { remixSourceId: record.remix.sourceId }),
        prefill: { nonce: nextNonce(), record },
      }),
    // The place to resume belongs to the player's present song; another song must not start there.
    play: (id: string) =>
      setPlayer({ id, playing: true, resumeAt: id === player().id ? player().resumeAt : undefined }),
    togglePlay() {
      // Without a song there is nothing to play, and `playing` stays as it is.
      if (player().id) setPlayer({ playing: !player().playing });
    },
    setPlaying: (playing: boolean) => setPlayer({ playing }),
    // With volume 0 and a last audible volume of 0.6, a click brings back 0.6. A song muted at 0.8
    // returns at 0.8, since muting doesn't touch the volume.
    toggleMute() {
      const { muted, volume } = player();
      if (muted || volume === 0) setPlayer({ muted: false, volume: volume || lastLoudVolume });
      else setPlayer({ muted: true });
      rememberLoudness(player());
    },
    // Moving the slider above 0 lifts the mute; at 0 a mute stays. Nothing is stored here, because
    // a drag calls this many times and commitVolume stores the result. NaN and infinity are
    // ignored.
    setVolume(wanted: number) {
      if (!Number.isFinite(wanted)) return;
      const volume = clampUnit(wanted);
      if (volume > 0) lastLoudVolume = volume;
      setPlayer({ volume, muted: player().muted && volume === 0 });
    },
    /** Called when the slider is let go. */
    commitVolume: () => void rememberLoudness(player()),
    cycleMode() {
      setPlayer({ mode: nextPlayMode(player().mode) });
      // The store changes at once, so `player()` already gives the new mode.
      rememberPlayMode(player().mode);
    },
    // Mode and loudness stay for the next song.
    stopPlayer: () => setPlayer({ id: null, playing: false, resumeAt: undefined }),
    openModal: (modal: WorkbenchModal) => set({ modal }),
    closeModal: () => set({ modal: null }),
    setLibQuery: (libQuery: string) => set({ libQuery }),
    setLibFilter: (libFilter: LibraryFilter) => set({ libFilter }),
    setLibSort: (libSort: LibrarySort) => set({ libSort }),
  };

  return {
    store,
    actions,
    /** Remembers which songs were being made while the workbench was open. */
    trackSession(songs: readonly Pick<MusicWork, 'id' | 'status' | 'createdAt'>[]) {
      const { sessionIds, openedAt } = store.getState();
      // The status catches songs begun before the workbench opened, and the time catches those
      // already finished when this runs. An id stays in the set after its song is done.
      const isOfSession = ({ status, createdAt }: (typeof songs)[number]) =>
        status === 'generating' || createdAt >= openedAt;
      const fresh = songs.filter(song => isOfSession(song) && !sessionIds.has(song.id));
      // A new set, because readers notice a change by identity. With nothing fresh the state is
      // left alone, which spares a redraw.
      if (fresh.length > 0) set({ sessionIds: new Set([...sessionIds, ...fresh.map(song => song.id)]) });
    },
  };
}

export type MusicWorkbenchActions = ReturnType<typeof createMusicWorkbench>['actions'];

export function useMusicWorkbenchState(page: MusicPage = 'create') {
  // The initialiser runs when the component mounts, so a later change of `page` has no effect, and
  // each component calling this hook has a workbench of its own.
  const [{ store, actions, trackSession }] = useState(() => createMusicWorkbench(page));
  return { state: useStore(store), actions, trackSession };
}
