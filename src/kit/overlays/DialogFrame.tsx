import { X } from 'lucide-react';
import { type MouseEvent, type ReactNode, useId, useRef } from 'react';
import { createPortal } from 'react-dom';
import { IconButton } from '../controls/IconButton';
import { OverlayContext, useOverlayContext } from './overlayContext';
import { useDialog } from './useDialog';
import './dialog.css';

type Piece = 'scrim' | 'panel' | 'head' | 'title' | 'close' | 'body' | 'foot';

export interface DialogFrameProps {
  open: boolean;
  onClose: () => void;
  exitMs: number;
  scrimLayer: number;
  panelLayer: number;
  /** Further class names, by which other parts of the page know the pieces. */
  classNames?: Partial<Record<Piece, string>>;
  title?: ReactNode;
  width?: number;
  height?: number;
  /** A click beside the panel closes. */
  scrimClosable?: boolean;
  /** Selects the element inside the panel that gets the focus first. */
  initialFocus?: string;
  /** Marks the dialog as an undo domain of its own. */
  controlHistoryRoot?: boolean;
  /** A click inside an element that this selects closes. */
  closeMark?: string;
  footer?: ReactNode;
  children?: ReactNode;
}

/** A panel over a scrim that covers the window: what `Modal` and `GlobalModal` are made of. */
export function DialogFrame({
  open,
  onClose,
  exitMs,
  scrimLayer,
  panelLayer,
  classNames = {},
  title,
  width,
  height,
  scrimClosable = false,
  initialFocus,
  controlHistoryRoot = false,
  closeMark,
  footer,
  children,
}: DialogFrameProps) {
  const { phase, panelRef } = useDialog({ open, onClose, exitMs, initialFocus });
  const { popovers, minLayer } = useOverlayContext();
  const pressed = useRef<EventTarget>(null);
  const titleId = useId();
  if (phase === 'closed') return null;

  const layer = Math.max(scrimLayer, minLayer);
  const hasTitle = Boolean(title);
  const named = (piece: Piece, name: string) => `${name} ${classNames[piece] ?? ''}`;
  const shown = (name: string) => (phase === 'open' ? `${name} show` : name);
  const closeOnClick = ({ target, currentTarget, detail }: MouseEvent) => {
    // Neither a text selection that ends beside the panel nor the second click of the double click that opened the
    // dialog is a click on the scrim.
    const isOnScrim = target === currentTarget && pressed.current === currentTarget && detail < 2;
    const isOnMark = closeMark && target instanceof Element && target.closest(closeMark);
    if ((scrimClosable && isOnScrim) || isOnMark) onClose();
  };
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape and the close button.
    <div
      role="presentation"
      className={shown(named('scrim', 'cx-scrim'))}
      style={{ zIndex: layer }}
      data-control-history-root={controlHistoryRoot ? 'true' : undefined}
      data-popovers={popovers || undefined}
      onPointerDown={event => {
        pressed.current = event.target;
      }}
      onClick={closeOnClick}
    >
      <div
        ref={panelRef}
        role="dialog"
        aria-modal
        aria-labelledby={hasTitle ? titleId : undefined}
        tabIndex={-1}
        className={shown(named('panel', 'cx-modal'))}
        style={{ zIndex: panelLayer, width, height }}
      >
        <OverlayContext value={{ popovers, minLayer: layer + 20 }}>
          {hasTitle && (
            <header className={named('head', 'cx-modal-head')}>
              <h2 id={titleId} className={named('title', 'cx-modal-title')}>
                {title}
              </h2>
            </header>
          )}
          <div className={named('body', 'cx-modal-body')}>{children}</div>
          {footer && <footer className={named('foot', 'cx-modal-foot')}>{footer}</footer>}
          {hasTitle && (
            // Last, so that the focus starts in the content.
            <IconButton label="关闭" className={named('close', 'cx-modal-close')} onClick={onClose}>
              <X size={16} />
            </IconButton>
          )}
        </OverlayContext>
      </div>
    </div>,
    document.body,
  );
}
