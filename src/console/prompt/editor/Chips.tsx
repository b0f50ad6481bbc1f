/*
 * Draws the chips for mentions and capsules, with the button that removes them. The chips don't
 * edit the prompt themselves: they take the ChipHost from the context and hand it their node key.
 * Removal has two steps, a leaving state that the styles can show and then, when a timer ends, the
 * host's remove.
 */
import type { NodeKey } from 'lexical';
import { Pill } from 'lucide-react';
import {
  createContext,
  type MouseEvent,
  type ReactNode,
  use,
  useEffect,
  useEffectEvent,
  useState,
} from 'react';
import type { PromptToken, TimeSpan } from '../text/tokens';
import styles from './chips.module.css';

/**
 * The editor's functions for its chips. A chip passes its key, since only the editor knows where the chip stands now.
 */
export interface ChipHost {
  getMentionLabel(token: PromptToken): string;
  renderMentionPreview(token: PromptToken): ReactNode;
  click(key: NodeKey): void;
  remove(key: NodeKey): void;
  changeTimeSpan(key: NodeKey, span: TimeSpan): void;
  /**
   * Gets the key when a drag starts and undefined when it ends.
   */
  setDragged(key: NodeKey | undefined): void;
  /** The mention that the next Backspace removes. */
  armedKey: NodeKey | undefined;
}

/**
 * Without a provider it is null: a mention then draws nothing, while a capsule still shows but has
 * nobody to remove it.
 */
export const ChipContext = createContext<ChipHost | null>(null);

export interface ChipProps {
  token: PromptToken;
  nodeKey: NodeKey;
}

/**
 * The wait in milliseconds between the press and the removal; a longer animation would be cut off.
 */
const leaveMs = 160;

/** Whether a label may not fit its chip, and is cut with dots. */
const isLong = (label: string) => label.length > 12 || undefined;

/** The caret shows where a chip will land; a picture of the chip would hide it. */
const noDragImage = new Image();
// Set when the module loads, because setDragImage needs a picture that is already there when the
// drag starts.
noDragImage.src = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

/** A chip shrinks away before it is removed. */
function useRemoval(nodeKey: NodeKey): [isLeaving: boolean, start: (event: MouseEvent) => void] {
  const host = use(ChipContext);
  const [isLeaving, setLeaving] = useState(false);
  // Calls the host of the latest render, since the host object is replaced whenever armedKey
  // changes, which can happen during the wait.
  const remove = useEffectEvent(() => host?.remove(nodeKey));
  useEffect(() => {
    if (!isLeaving) return;
    const timer = setTimeout(remove, matchMedia('(prefers-reduced-motion: reduce)').matches ? 0 : leaveMs);
    // A chip that unmounts while it leaves drops its timer, so the host gets no late call for a
    // key that may be gone.
    return () => clearTimeout(timer);
  }, [isLeaving]);
  const start = (event: MouseEvent) => {
    // Keeps the press from moving the focus or the caret. This holds for each mouse button, but
    // only the main one, 0, removes.
    event.preventDefault();
    if (event.button === 0) setLeaving(true);
  };
  return [isLeaving, start];
}

/**
 * Acts on mouse down; the click that follows is stopped, or the mention around it would report a
 * click to the host.
 */
function RemoveButton({ name, onPress }: { name: string; onPress: (event: MouseEvent) => void }) {
  return (
    <button
      type="button"
      tabIndex={-1}
      className={styles.remove}
      aria-label={`移除 ${name}`}
      onMouseDown={onPress}
      onClick={event => event.stopPropagation()}
    />
  );
}

export function MentionChip({ token, nodeKey }: ChipProps) {
  const host = use(ChipContext);
  const [isLeaving, startRemoval] = useRemoval(nodeKey);
  // Stands after the hooks, which React needs in the same order at every render.
  if (!host) return null;
  // The @ counts for isLong: a mention label of 12 characters makes 13 and is marked long, a
  // capsule title of 12 is not.
  const label = `@${host.getMentionLabel(token)}`;
  const look = token.matched ? 'matched' : 'unmatched';
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the keyboard edits it as text.
    <span
      draggable
      className={styles.chip}
      data-look={host.armedKey === nodeKey ? 'armed' : look}
      data-leaving={isLeaving || undefined}
      onMouseDown={event => event.stopPropagation()}
      onClick={event => {
        event.preventDefault();
        event.stopPropagation();
        host.click(nodeKey);
      }}
      onDragStart={({ dataTransfer }) => {
        host.setDragged(nodeKey);
        dataTransfer.effectAllowed = 'move';
        dataTransfer.setDragImage(noDragImage, 0, 0);
      }}
      onDragEnd={() => host.setDragged(undefined)}
    >
      <span className={styles.preview}>{host.renderMentionPreview(token)}</span>
      <span className={styles.label} data-long={isLong(label)}>
        {label}
      </span>
      <RemoveButton name={label} onPress={startRemoval} />
    </span>
  );
}

export function CapsuleChip({ token, nodeKey }: ChipProps) {
  const [isLeaving, startRemoval] = useRemoval(nodeKey);
  // An empty title gets the fallback too, which ?? would not give.
  const title = token.capsuleTitle || '提示词';
  return (
    <span
      className={styles.chip}
      data-look="capsule"
      data-leaving={isLeaving || undefined}
      title={token.capsuleBody}
    >
      <span className={styles.preview}>
        <Pill size={12} />
      </span>
      <span className={styles.label} data-long={isLong(title)}>
        {title}
      </span>
      <RemoveButton name={title} onPress={startRemoval} />
    </span>
  );
}
