/*
 * Shows the avatar's picture beside one checkbox for each entry of restyleKinds and works out the
 * next selection when a box is clicked. No selection is held here: kinds comes in from the parent,
 * a new array goes out through onChange, and the boxes follow once the parent passes it back.
 */
import { Checkbox } from '@/kit/controls/Checkbox';
import { MediaTile } from '@/library/pane/MediaTile';
import { type AvatarRecord, type RestyleKind, restyleKinds } from '../../records';
import { inRestyleOrder, restyleVocabulary } from '../vocabulary/vocabulary';
import styles from './restyle.module.css';

/** A new pose is chosen alone: it needs another framing, which clothes and background must keep. */
function toggleRestyleKind(kinds: readonly RestyleKind[], kind: RestyleKind): RestyleKind[] {
  // Unticking is handled first, so a click on a ticked pose gives [] instead of ['pose'] again. An
  // empty selection is a possible result.
  if (kinds.includes(kind)) return kinds.filter(other => other !== kind);
  if (kind === 'pose') return ['pose'];
  // Pose gives way to the other kinds: ['pose'] with outfit clicked becomes ['outfit'].
  return inRestyleOrder([...kinds.filter(other => other !== 'pose'), kind]);
}

interface RestyleKindsProps {
  avatar: AvatarRecord;
  kinds: readonly RestyleKind[];
  onChange(kinds: RestyleKind[]): void;
}

/** Chooses what is going to change. */
export function RestyleKinds({ avatar, kinds, onChange }: RestyleKindsProps) {
  return (
    <div className={styles.choice}>
      <span className={styles.portrait}>
        <MediaTile isPublic type="image" url={avatar.imageUrl} />
      </span>
      <div className={`cx-stack cx-apart ${styles.kinds}`}>
        {restyleKinds.map(kind => (
          <div key={kind} className={styles.kind}>
            <Checkbox
              label={restyleVocabulary[kind].label}
              checked={kinds.includes(kind)}
              onChange={() => onChange(toggleRestyleKind(kinds, kind))}
            />
            <small>{restyleVocabulary[kind].hint}</small>
          </div>
        ))}
        <p>动作、服装/背景，一次只能改其中一类</p>
      </div>
    </div>
  );
}
