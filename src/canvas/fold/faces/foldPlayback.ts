import { create } from 'zustand';

/** The top of a deck, or a card in a strip or in a grid's row. */
export type PlayPlace = 'deck' | 'card';

export interface PlayKey {
  place: PlayPlace;
  nodeId: string;
}

/** "there": the same node plays in the other place. */
type PlayState = 'idle' | 'here' | 'here-paused' | 'there' | 'there-paused';

const playback = create<{ active: PlayKey | null; isPaused: boolean }>(() => ({
  active: null,
  isPaused: false,
}));

function stateOf(key: PlayKey | undefined, { active, isPaused } = playback.getState()): PlayState {
  if (!key || active?.nodeId !== key.nodeId) return 'idle';
  if (active.place === key.place) return isPaused ? 'here-paused' : 'here';
  return isPaused ? 'there-paused' : 'there';
}

const stop = () => playback.setState({ active: null, isPaused: false });

/** Plays the films and sounds of cards, one at a time. */
export const foldPlayback = {
  stop,
  /** A button that reads "pause" pauses, wherever its node plays. */
  toggle(key: PlayKey): void {
    const state = stateOf(key);
    if (state === 'here' || state === 'there') playback.setState({ isPaused: true });
    else playback.setState({ active: key, isPaused: false });
  },
  release(key: PlayKey): void {
    if (stateOf(key).startsWith('here')) stop();
  },
  stopNodes(nodeIds: readonly string[]): void {
    if (nodeIds.includes(playback.getState().active?.nodeId ?? '')) stop();
  },
};

export const usePlayState = (key: PlayKey | undefined) => playback(state => stateOf(key, state));
