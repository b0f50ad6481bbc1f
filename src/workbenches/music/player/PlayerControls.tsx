/*
 * Draws the play bar for one song and joins its buttons to the workbench's actions. The bar
 * renders the audio element, while useSongPlayback supplies that element's properties and
 * listeners and hands back the position, the length and a way to seek. A click changes the
 * player's state through an action; the new state returns as a property, and the hook then starts,
 * pauses or adjusts the element. Which songs come before and after is settled by the parent,
 * through `previous`, `following` and two callbacks.
 */
import {
  ListMusic,
  Pause,
  Play,
  Repeat1,
  Shuffle,
  SkipBack,
  SkipForward,
  Volume2,
  VolumeX,
  X,
} from 'lucide-react';
import { useRef } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { Slider } from '@/kit/controls/Slider';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { MusicCoverArt } from '../handOn/cover/MusicCoverArt';
import { engineName } from '../model/engines';
import { formatSongTime, kindLabel, songTitle } from '../model/labels';
import type { PlayableSong } from '../model/musicWork';
import type { MusicWorkbenchActions, PlayerState } from '../state/musicWorkbench';
import { playModeName } from '../state/playerMemory';
import { LyricsButton } from './LyricsButton';
import { ProgressSlider } from './ProgressSlider';
import styles from './player.module.css';
import { useSongPlayback } from './useSongPlayback';

/**
 * ModeButton looks its icon up by the play mode, so a new mode needs an entry here too.
 */
const modeIcons = { order: ListMusic, one: Repeat1, shuffle: Shuffle };

interface PlayerControlsProps {
  song: PlayableSong;
  player: PlayerState;
  actions: MusicWorkbenchActions;
  previous: PlayableSong | undefined;
  following: readonly PlayableSong[];
  onPrevious(): void;
  onNext(): void;
}

/**
 * In shuffle the first song of `following` is just one candidate, so the hint says that chance
 * decides instead of naming it. In the other modes a next song titled b gives 下一首：b. Without a
 * neighbour the hint tells why the button is disabled, and the reason differs with the mode.
 */
function neighbourHints({ player, previous, following: [next] }: PlayerControlsProps) {
  const isShuffled = player.mode === 'shuffle';
  const noPrevious = isShuffled ? '没有可回退的上一首' : '已是列表第一首';
  const noNext = isShuffled ? '没有其他可播放的作品' : '已是列表最后一首';
  return {
    previous: previous ? `上一首：${songTitle(previous)}` : noPrevious,
    next: next ? `下一首：${isShuffled ? '随机' : songTitle(next)}` : noNext,
  };
}

export function PlayerControls(props: PlayerControlsProps) {
  const { song, player, actions, previous, following, onPrevious, onNext } = props;
  // Rendered here but driven by the hook; the ref is null until the element is mounted.
  const audio = useRef<HTMLAudioElement>(null);
  // The end of a song takes the same path as a click on the next button. In mode `one` the element
  // loops and so reports no end.
  const playback = useSongPlayback({ audio, song, player, actions, onEnded: onNext });
  const { position, total } = playback;
  const hints = neighbourHints(props);
  const title = songTitle(song);
  // Both texts serve twice: beside the slider, and joined as 1:23 / 10:00 for the value that a
  // screen reader speaks.
  const [elapsed, length] = [formatSongTime(position), formatSongTime(total)];
  const playLabel = player.playing ? '暂停' : '播放';
  return (
    <section className={styles.bar} aria-label="播放条" data-playing={player.playing}>
      <audio ref={audio} {...playback.element} />
      <Tooltip content={`查看详情：${title}`}>
        <button type="button" className={styles.song} onClick={() => actions.openDrawer(song.id)}>
          <MusicCoverArt cover={song.cover} className={styles.cover} />
          <span>
            <strong>{title}</strong>
            {engineName(song.engine)} · {kindLabel(song.kind)}
          </span>
        </button>
      </Tooltip>
      <div className={styles.centre}>
        <div className={styles.buttons}>
          <Tooltip content={hints.previous}>
            <IconButton label="上一首" disabled={!previous} onClick={onPrevious}>
              <SkipBack />
            </IconButton>
          </Tooltip>
          <Tooltip content={playLabel}>
            <IconButton label={playLabel} size="lg" className={styles.play} onClick={actions.togglePlay}>
              {player.playing ? <Pause /> : <Play />}
            </IconButton>
          </Tooltip>
          <Tooltip content={hints.next}>
            <IconButton label="下一首" disabled={following.length === 0} onClick={onNext}>
              <SkipForward />
            </IconButton>
          </Tooltip>
        </div>
        <div className={styles.progress}>
          <span>{elapsed}</span>
          <ProgressSlider
            value={position}
            total={total}
            label="播放进度"
            valueText={`${elapsed} / ${length}`}
            onSeek={playback.seek}
            onDragEnd={playback.savePosition}
          />
          <span>{length}</span>
        </div>
      </div>
      <div className={styles.side}>
        <LyricsButton key={song.id} song={song} />
        <ModeButton player={player} actions={actions} />
        <Volume player={player} actions={actions} />
        <Tooltip content="停止播放并关闭播放条">
          <IconButton label="关闭播放条" onClick={actions.stopPlayer}>
            <X />
          </IconButton>
        </Tooltip>
      </div>
    </section>
  );
}

type PlayerPart = Pick<PlayerControlsProps, 'player' | 'actions'>;

function ModeButton({ player: { mode }, actions }: PlayerPart) {
  // Capitalised because JSX takes a lower-case name for an HTML tag.
  const Icon = modeIcons[mode];
  const name = playModeName(mode);
  return (
    <Tooltip content={name}>
      <IconButton label={`播放方式：${name}`} onClick={actions.cycleMode}>
        <Icon />
      </IconButton>
    </Tooltip>
  );
}

/**
 * Volume 0 counts as silent even when `muted` is false. toggleMute tests the same condition, so
 * the label matches what the click will do.
 */
function Volume({ player: { volume, muted }, actions }: PlayerPart) {
  const isSilent = muted || volume === 0;
  const label = isSilent ? '取消静音' : '静音';
  // The slider works in whole percent and the state from 0 to 1: 0.8 shows as 80, and 45 goes back
  // as 0.45. Without rounding, 0.29 would give 28.999999999999996. Muting leaves the volume as it
  // is, so the slider keeps its place while the sound is off.
  const percent = Math.round(volume * 100);
  const name = `音量 ${percent}%`;
  return (
    <>
      <Tooltip content={label}>
        <IconButton label={label} onClick={actions.toggleMute}>
          {isSilent ? <VolumeX /> : <Volume2 />}
        </IconButton>
      </Tooltip>
      <Tooltip content={name}>
        <fieldset className={styles.volume} aria-label={name}>
          <Slider
            aria-label="音量"
            value={percent}
            min={0}
            max={100}
            step={1}
            ticks={[]}
            showValue={false}
            onChange={value => actions.setVolume(value / 100)}
            onCommit={actions.commitVolume}
          />
        </fieldset>
      </Tooltip>
    </>
  );
}
