import type { ChatAttachment } from '@/storage/conversations/records';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { openChatAttachment } from '../../conversation/attachments/openChatAttachment';
import styles from './pieces.module.css';

/** A picture that came with a question. */
export function AttachedPicture({ attachment }: { attachment: ChatAttachment }) {
  const picture = useSmallPicture(attachment.url);
  return (
    <button
      type="button"
      className={styles.picture}
      title="点击查看大图"
      aria-label={`查看大图：${attachment.name}`}
      onClick={() => void openChatAttachment(attachment)}
    >
      {picture && <img className="cx-cover" src={picture} alt={attachment.name} />}
    </button>
  );
}
