import { Copy, Minus, Square, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { listen } from '@/common/listen';
import { platformHost } from '@/platform/platformHost';
import { closeWindow } from '../leaving/closeWindow';
import { BarButton } from './BarButton';
import { dragWindow, toggleMaximized } from './windowDrag';
import './titleBar.css';

interface WindowControlsProps {
  /** "confirm" lets the host ask the page about unsaved work; "direct" closes once what waits had its chance. */
  closeMode: 'confirm' | 'direct';
  /** For a page without a bar: the free strip beside the buttons moves the window. */
  corner?: boolean;
}

/** The window's own buttons, where the system draws none. */
export function WindowControls({ closeMode, corner = false }: WindowControlsProps) {
  const { capabilities, shell } = platformHost;
  const hasButtons = capabilities.windowControls;
  const [isMaximized, setMaximized] = useState(false);

  useEffect(() => {
    if (!hasButtons) return;
    const ask = async () => {
      const answer = await platformHost.shell.isWindowMaximized();
      if (answer.success) setMaximized(answer.isMaximized);
    };
    void ask();
    return listen(window, 'resize', ask);
  }, [hasButtons]);

  if (!hasButtons) return null;

  const maximize = async () => {
    const answer = await shell.maximizeWindow();
    if (answer.success) setMaximized(answer.isMaximized ?? !isMaximized);
  };
  const close = () => (closeMode === 'confirm' ? shell.closeWindow() : closeWindow());
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: windows are moved and resized by the system's own keys.
    <div
      className={corner ? 'win-ctrls win-ctrls--corner' : 'win-ctrls'}
      onPointerDown={corner ? dragWindow : undefined}
      onDoubleClick={corner ? toggleMaximized : undefined}
    >
      <BarButton className="wc-btn" label="最小化" onClick={() => shell.minimizeWindow()}>
        <Minus size={14} />
      </BarButton>
      <BarButton className="wc-btn" label={isMaximized ? '还原' : '最大化'} onClick={maximize}>
        {isMaximized ? <Copy size={12} className="wc-restore" /> : <Square size={12} />}
      </BarButton>
      <BarButton className="wc-btn wc-close" label="关闭" onClick={close}>
        <X size={15} />
      </BarButton>
    </div>
  );
}
