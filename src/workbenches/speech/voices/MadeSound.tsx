import { useEffect, useRef } from 'react';
import { AudioPlayer } from '@/library/audio/AudioPlayer';

/** A sound that was just made comes into view and plays. One that has waited here is silent. */
export function MadeSound({ audioUrl, isNew }: { audioUrl: string; isNew: boolean }) {
  const box = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new sound comes into view
  useEffect(() => {
    // A player out of view falls silent.
    if (isNew) box.current?.scrollIntoView({ block: 'nearest' });
  }, [audioUrl, isNew]);
  return (
    <div ref={box}>
      <AudioPlayer audioUrl={audioUrl} autoPlay={isNew} />
    </div>
  );
}
