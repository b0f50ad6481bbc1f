import type { MktWorkDetail } from '../../records';
import { CoverMedia } from '../media/CoverMedia';
import { DetailVideo } from './DetailVideo';
import styles from './detail.module.css';

/** The work itself, as large as its place allows. A click on a picture shows it over the whole window. */
export function WorkPreview({ detail, onView }: { detail: MktWorkDetail; onView(): void }) {
  const { mode, preview_url: src, poster_url: poster, cover_url: cover, title } = detail;
  if (mode === 'audio') return <CoverMedia mode="audio" interactive src={src} alt={title} />;
  if (mode === 'video' && src) return <DetailVideo src={src} poster={poster} className={styles.film} />;
  const picture = src || poster || cover;
  if (!picture) {
    return (
      <blockquote className={styles.quote}>{detail.prompt_text || detail.prompt_excerpt || title}</blockquote>
    );
  }
  return (
    <button type="button" className={styles.picture} aria-label="查看大图" title="查看大图" onClick={onView}>
      <img src={picture} alt={title} />
    </button>
  );
}
