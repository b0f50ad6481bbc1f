import { useEffect, useRef, useState } from 'react';
import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import { useSecondsSince } from '@/kit/useSecondsSince';
import styles from './pieces.module.css';

/** Whether the user can see an element: nothing needs to move in a hidden page or outside the view. */
function useIsSeen() {
  const ref = useRef<HTMLSpanElement>(null);
  const [isInView, setInView] = useState(true);
  const [isPageShown, setPageShown] = useState(!document.hidden);
  useEffect(() => {
    const observer = new IntersectionObserver(entries => setInView(entries.at(-1)?.isIntersecting ?? true));
    if (ref.current) observer.observe(ref.current);
    const follow = () => setPageShown(!document.hidden);
    document.addEventListener('visibilitychange', follow);
    return () => {
      observer.disconnect();
      document.removeEventListener('visibilitychange', follow);
    };
  }, []);
  return { ref, isSeen: isInView && isPageShown };
}

const Elapsed = ({ since }: { since: number }) => formatPlayTime(useSecondsSince(since));

/** Shows how long a reply has been under way. `since` is in ms. */
export function RecordingBadge({ since }: { since: number }) {
  const { ref, isSeen } = useIsSeen();
  return (
    <span ref={ref} className={styles.recording} data-paused={!isSeen}>
      <i aria-hidden /> REC {isSeen && <Elapsed since={since} />}
    </span>
  );
}
