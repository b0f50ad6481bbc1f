import { AtSign } from 'lucide-react';
import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { MentionPicker } from '@/canvas/view/mentions/MentionPicker';
import { positionAtLine } from '@/canvas/view/mentions/placement';
import type { MentionCanvasItem, PickerAsset, PickerPosition } from '@/canvas/view/mentions/records';
import type { MentionPick } from '@/console/prompt/field/PromptField';
import styles from './card.module.css';

interface MentionButtonProps {
  assets: readonly PickerAsset[];
  canvasItems: readonly MentionCanvasItem[];
  canvasBadge: string;
  emptyText: string;
  emptyHint: string;
  /** Why nothing can be mentioned. */
  disabledTitle: string | undefined;
  onOpen(): void;
  onPick(pick: MentionPick): void;
}

/** A button that opens the mention picker without a typed "@". */
export function MentionButton({ disabledTitle, onOpen, onPick, ...offered }: MentionButtonProps) {
  const button = useRef<HTMLButtonElement>(null);
  const [position, setPosition] = useState<PickerPosition>();
  const [selectedIndex, setSelectedIndex] = useState(0);
  const wasOpenAtPress = useRef(false);
  const isOpen = position !== undefined;
  const close = () => setPosition(undefined);
  useEffect(() => {
    if (isOpen) return canvasViewport.subscribe(() => setPosition(placeAt(button.current)));
  }, [isOpen]);

  // The picker closes at every press outside it, before the button gets that press.
  useEffect(() => {
    const note = () => {
      wasOpenAtPress.current = isOpen;
    };
    window.addEventListener('pointerdown', note, true);
    return () => window.removeEventListener('pointerdown', note, true);
  }, [isOpen]);

  function toggle({ detail: clicks }: MouseEvent) {
    if (disabledTitle || (clicks > 0 ? wasOpenAtPress.current : isOpen)) return close();
    onOpen();
    setSelectedIndex(0);
    setPosition(placeAt(button.current));
  }

  function pick(picked: MentionPick) {
    close();
    onPick(picked);
  }

  const title = disabledTitle ?? '@ 引用参考素材或资产库图片';
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.at}
        title={title}
        aria-label={title}
        aria-pressed={isOpen}
        aria-disabled={disabledTitle !== undefined}
        onMouseDown={event => event.preventDefault()}
        onClick={toggle}
      >
        <AtSign size={14} aria-hidden />
      </button>
      {position && (
        <MentionPicker
          {...offered}
          position={position}
          selectedIndex={selectedIndex}
          filter=""
          onSelectedIndexChange={setSelectedIndex}
          onSelect={asset => pick({ asset })}
          onCanvasSelect={item => pick({ item })}
          onClose={close}
        />
      )}
    </>
  );
}

function placeAt(button: HTMLElement | null): PickerPosition | undefined {
  const box = button?.closest('.winput')?.getBoundingClientRect();
  return box && positionAtLine(box);
}
