import { useEffect, useState } from 'react';
import { isPlayable, type MusicWork, type PlayableSong } from '../model/musicWork';
import type { MusicWorkbenchActions, MusicWorkbenchState } from '../state/musicWorkbench';
import { rememberLastPlayed } from '../state/playerMemory';
import { PlayerControls } from './PlayerControls';
import { followTrail, nextSongs, pickSong, previousSong, type ShuffleTrail } from './queue';

interface MusicPlayerBarProps {
  state: Pick<MusicWorkbenchState, 'player'>;
  actions: MusicWorkbenchActions;
  songs: readonly MusicWork[];
  queue: readonly PlayableSong[];
  /** The library was read, so that a song which isn't in it is gone. */
  ready: boolean;
}

/** Plays one song at a time, and knows what comes before and after. */
export function MusicPlayerBar({ state: { player }, actions, songs, queue, ready }: MusicPlayerBarProps) {
  const { id, mode } = player;
  const found = songs.find(song => song.id === id);
  const song = isPlayable(found) ? found : undefined;
  const [trail, setTrail] = useState<ShuffleTrail>({ current: id, past: [] });
  if (trail.current !== id) setTrail(followTrail(trail, id));

  const isGone = ready && id !== null && !song;
  const { stopPlayer } = actions;
  useEffect(() => {
    if (isGone) stopPlayer();
    else if (ready && id === null) rememberLastPlayed(null);
  }, [isGone, ready, id, stopPlayer]);

  if (!song) return null;
  const place = { mode, queue, currentId: song.id };
  const previous = previousSong(place, songs, trail.past);
  const following = nextSongs(place);

  function goBack() {
    if (!previous) return;
    if (mode === 'shuffle') setTrail({ ...trail, backTo: previous.id });
    actions.play(previous.id);
  }
  function goOn() {
    const next = pickSong(following, Math.random());
    if (next) actions.play(next.id);
    else actions.setPlaying(false);
  }
  return (
    <PlayerControls
      song={song}
      player={player}
      actions={actions}
      previous={previous}
      following={following}
      onPrevious={goBack}
      onNext={goOn}
    />
  );
}
