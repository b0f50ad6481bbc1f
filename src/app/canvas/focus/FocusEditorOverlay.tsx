import { ChevronDown, ScanSearch } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { focusEditorStore } from '@/canvas/view/modes/focusEditor';
import { listen } from '@/common/listen';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { Popover } from '@/kit/overlays/Popover';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { zLayers } from '@/kit/zLayers';
import { FocusImagePicker } from './FocusImagePicker';
import styles from './focus.module.css';
import { startFocusMode, switchImage, useFocusReferences } from './focusMode';

/** Runs focus mode while a canvas is on screen, and tells the user how it works while it is on. */
export function FocusEditorOverlay() {
  useEffect(startFocusMode, []);
  const isActive = focusEditorStore(mode => mode.active);
  return (
    isActive && (
      <>
        <FocusEditorBar />
        <FocusCursorHint />
      </>
    )
  );
}

function FocusEditorBar() {
  const { images, currentIndex } = useFocusReferences();
  const { button, popover } = usePopoverButton('dialog');
  const name = images[currentIndex]?.displayName || `参考图 ${currentIndex + 1}`;

  function switchTo(index: number) {
    switchImage({ index });
    popover.onClose();
  }

  return (
    <div className={styles.top} style={{ zIndex: zLayers.CHROME }}>
      <div role="toolbar" aria-label="聚焦" className={styles.bar}>
        <ScanSearch size={16} aria-hidden />
        <strong>聚焦</strong>
        {images.length === 1 && name}
        {images.length > 1 && (
          <Button {...button} variant="ghost" size="sm" iconRight={<ChevronDown />}>
            {name}
          </Button>
        )}
        <span className={styles.divider} />
        <Button size="sm" onClick={() => sendWindowEvent('orvex_close_focus_editor')}>
          返回画布
        </Button>
      </div>
      <p className={styles.hint}>在任意图片上按住框选聚焦区域 · 按 Esc 退出</p>
      <Popover {...popover} align="center" gap={12}>
        <FocusImagePicker images={images} currentIndex={currentIndex} onSelect={switchTo} />
      </Popover>
    </div>
  );
}

/** Follows the pointer over the canvas, but neither over a control nor while a box is drawn. */
function FocusCursorHint() {
  const hintRef = useRef<HTMLParagraphElement>(null);
  useEffect(() => {
    function follow({ clientX, clientY, target, buttons }: PointerEvent) {
      const hint = hintRef.current;
      const canvas = canvasViewport.element();
      if (!hint || !(target instanceof Element)) return;
      hint.hidden =
        buttons !== 0 || !canvas?.contains(target) || target.closest('[role=toolbar], button') !== null;
      hint.style.translate = `${clientX + 14}px ${clientY + 16}px`;
    }
    return listen(window, 'pointermove', follow, { capture: true });
  }, []);
  return createPortal(
    <p
      ref={hintRef}
      hidden
      className={`${styles.hint} ${styles.cursorHint}`}
      style={{ zIndex: zLayers.CHROME }}
    >
      请在图片上框选聚焦区域
    </p>,
    document.body,
  );
}
