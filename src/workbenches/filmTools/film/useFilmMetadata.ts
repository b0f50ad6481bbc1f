import { useEffect, useState } from 'react';
import type { Size } from '@/canvas/model/records';
import { findDuration } from '@/storage/media/videos';

interface FilmMetadata {
  /** 0 until it is known. */
  duration: number;
  size?: Size;
  /** Whether there is no picture to show yet. */
  isWaiting: boolean;
}

const nothing: FilmMetadata = { duration: 0, isWaiting: true };

const changes = [
  'loadedmetadata',
  'durationchange',
  'waiting',
  'canplay',
  'playing',
  'seeked',
  'error',
  'emptied',
];

function read(video: HTMLVideoElement): FilmMetadata {
  const { duration, videoWidth: width, videoHeight: height, readyState, error } = video;
  return {
    duration: Number.isFinite(duration) ? duration : 0,
    size: width > 0 ? { width, height } : undefined,
    isWaiting: !error && !video.seeking && readyState < video.HAVE_CURRENT_DATA,
  };
}

/** An element can have loaded before the page shows it: its events alone would tell nothing. */
export function useFilmMetadata(video: HTMLVideoElement | null): FilmMetadata {
  const [metadata, setMetadata] = useState(nothing);
  useEffect(() => {
    if (!video) return;
    const listening = new AbortController();
    const update = () => setMetadata(read(video));
    for (const type of changes) video.addEventListener(type, update, listening);
    const measure = () => void findDuration(video);
    video.addEventListener('loadedmetadata', measure, listening);
    measure();
    update();
    return () => listening.abort();
  }, [video]);
  return metadata;
}
