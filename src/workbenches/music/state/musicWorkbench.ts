import { createStore, type StoreApi } from 'zustand/vanilla';
import type { MusicWork } from '../model/musicWork';
import {
  nextPlayMode,
  readLastPlayed,
  readLoudness,
  readPlayMode,
  rememberLoudness,
  rememberPlayMode,
} from './playerMemory';
import type { MusicPage, MusicWorkbenchActions, MusicWorkbenchState, PlayerState } from './records';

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

const closedDrawer = { selectedId: null, drawerOpen: false, renamingId: null };

export interface MusicWorkbenchStore {
  store: StoreApi<MusicWorkbenchState>;
  actions: MusicWorkbenchActions;
  /** Remembers which songs were being made while the workbench was open. */
  trackSession(songs: readonly Pick<MusicWork, 'id' | 'status' | 'createdAt'>[]): void;
}

/** The state of one open workbench. */
export function createMusicWorkbench(page: MusicPage = 'create'): MusicWorkbenchStore {
  const store = createStore<MusicWorkbenchState>(() => initialState(page));
  const set = (changes: Partial<MusicWorkbenchState>) => store.setState(changes);
  const player = () => store.getState().player;
  const setPlayer = (changes: Partial<PlayerState>) => set({ player: { ...player(), ...changes } });
  const nextNonce = () => (store.getState().prefill?.nonce ?? 0) + 1;
  let lastLoudVolume = player().volume || 1;
  rememberLoudness(player());

  const actions: MusicWorkbenchActions = {
    setPage: next => set({ page: next }),
    setWallView: wallView => set({ wallView }),
    select: selectedId => set({ selectedId }),
    openDrawer: id => set({ selectedId: id, drawerOpen: true, renamingId: null }),
    closeDrawer: () => set(closedDrawer),
    startRename: id => set({ selectedId: id, drawerOpen: true, renamingId: id }),
    endRename: () => set({ renamingId: null }),
    remixFrom: id =>
      set({
        ...closedDrawer,
        page: 'remix',
        remixSourceId: id,
        prefill: { nonce: nextNonce(), sourceId: id },
      }),
    setRemixSource: remixSourceId => set({ remixSourceId }),
    reEdit: record =>
      set({
        page: record.kind === 'remix' ? 'remix' : 'create',
        ...(record.kind === 'remix' && record.remix && { remixSourceId: record.remix.sourceId }),
        prefill: { nonce: nextNonce(), record },
      }),
    play: id =>
      setPlayer({ id, playing: true, resumeAt: id === player().id ? player().resumeAt : undefined }),
    togglePlay() {
      if (player().id) setPlayer({ playing: !player().playing });
    },
    setPlaying: playing => setPlayer({ playing }),
    toggleMute() {
      const { muted, volume } = player();
      if (muted || volume === 0) setPlayer({ muted: false, volume: volume || lastLoudVolume });
      else setPlayer({ muted: true });
      rememberLoudness(player());
    },
    setVolume(wanted) {
      if (!Number.isFinite(wanted)) return;
      const volume = Math.min(1, Math.max(0, wanted));
      if (volume > 0) lastLoudVolume = volume;
      setPlayer({ volume, muted: player().muted && volume === 0 });
    },
    commitVolume: () => void rememberLoudness(player()),
    cycleMode() {
      setPlayer({ mode: nextPlayMode(player().mode) });
      rememberPlayMode(player().mode);
    },
    stopPlayer: () => setPlayer({ id: null, playing: false, resumeAt: undefined }),
    openModal: modal => set({ modal }),
    closeModal: () => set({ modal: null }),
    setLibQuery: libQuery => set({ libQuery }),
    setLibFilter: libFilter => set({ libFilter }),
    setLibSort: libSort => set({ libSort }),
  };

  return {
    store,
    actions,
    trackSession(songs) {
      const { sessionIds, openedAt } = store.getState();
      const isOfSession = ({ status, createdAt }: (typeof songs)[number]) =>
        status === 'generating' || createdAt >= openedAt;
      const fresh = songs.filter(song => isOfSession(song) && !sessionIds.has(song.id));
      if (fresh.length > 0) set({ sessionIds: new Set([...sessionIds, ...fresh.map(song => song.id)]) });
    },
  };
}
