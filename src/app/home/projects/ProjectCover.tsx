import { type CSSProperties, useEffect, useState } from 'react';
import { smallPictures } from '@/storage/media/smallPictures';
import { useSyncedMediaSource } from '@/storage/media/sync/useSyncedMediaSource';
import styles from './cover.module.css';
import { landscapeOf } from './landscape';

interface ProjectCoverProps {
  projectId: string;
  thumbnail: string | undefined;
}

/** A project's picture; its landscape stands there until the picture has loaded, and when it can't be shown. */
export function ProjectCover({ projectId, thumbnail }: ProjectCoverProps) {
  return (
    <span className={styles.cover} aria-hidden>
      <LandscapeOfProject projectId={projectId} />
      {thumbnail && <Thumbnail key={thumbnail} address={thumbnail} />}
    </span>
  );
}

function LandscapeOfProject({ projectId }: { projectId: string }) {
  const { hue, sun, hills } = landscapeOf(projectId);
  return (
    <svg
      className={styles.landscape}
      style={{ '--hue': hue } as CSSProperties}
      viewBox="0 0 320 180"
      preserveAspectRatio="xMidYMid slice"
      aria-hidden
    >
      <rect width="320" height="180" />
      <circle cx={sun.x} cy={sun.y} r={sun.r} />
      {hills.map(hill => (
        <path key={hill} d={hill} />
      ))}
    </svg>
  );
}

/** Covers are whole pictures of the project: what the cards show of them are small ones. */
function Thumbnail({ address }: { address: string }) {
  const [picture, setPicture] = useState(() => smallPictures.peek(address));
  useEffect(() => {
    let isCurrent = true;
    smallPictures.find(address).then(found => isCurrent && setPicture(found));
    return () => {
      isCurrent = false;
    };
  }, [address]);
  return picture && <Picture address={picture} />;
}

function Picture({ address }: { address: string }) {
  const { src, state } = useSyncedMediaSource(address);
  const [shape, setShape] = useState<'portrait' | 'landscape'>();
  if (state !== 'ready') return null;
  return (
    <>
      {shape === 'portrait' && <img src={src} alt="" className={styles.backdrop} draggable={false} />}
      <img
        src={src}
        alt=""
        loading="lazy"
        decoding="async"
        draggable={false}
        className={styles.thumbnail}
        data-shape={shape}
        onLoad={({ currentTarget: { naturalHeight, naturalWidth } }) =>
          setShape(naturalHeight > naturalWidth ? 'portrait' : 'landscape')
        }
      />
    </>
  );
}
