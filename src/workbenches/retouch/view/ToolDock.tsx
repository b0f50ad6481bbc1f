import {
  Brush,
  Crop,
  Eraser,
  Hand,
  type LucideIcon,
  Maximize,
  MessageSquareShare,
  MousePointer2,
  MoveUpRight,
  Redo2,
  Square,
  Trash2,
  Type,
  Undo2,
  ZoomIn,
  ZoomOut,
} from 'lucide-react';
import { Fragment, type ReactNode } from 'react';
import { useStore } from 'zustand';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { RETOUCH_TOOLS, type RetouchTool } from '../records';
import type { RetouchScene } from '../scene/openScene';
import styles from './stage.module.css';

const icons: Record<RetouchTool, LucideIcon> = {
  select: MousePointer2,
  hand: Hand,
  brush: Brush,
  arrow: MoveUpRight,
  annotate: MessageSquareShare,
  rect: Square,
  text: Type,
  eraser: Eraser,
};

interface DockButtonProps {
  name: string;
  tip?: string;
  /** The text under the icon. */
  text?: string;
  shortcut?: string;
  active?: boolean;
  disabled?: boolean;
  onClick(): void;
  children: ReactNode;
}

function DockButton({
  name,
  tip = name,
  text,
  shortcut,
  active,
  disabled,
  onClick,
  children,
}: DockButtonProps) {
  return (
    <Tooltip content={tip}>
      <button
        type="button"
        aria-label={name}
        aria-pressed={active}
        disabled={disabled}
        // The canvas keeps the focus, so that its shortcuts still work.
        onPointerDown={event => event.preventDefault()}
        onClick={onClick}
      >
        {children}
        {text && <span>{text}</span>}
        {shortcut && <kbd aria-hidden>{shortcut}</kbd>}
      </button>
    </Tooltip>
  );
}

/** The tools that draw on the photo, and the way back. */
export function ToolDock({ scene, onCapture }: { scene: RetouchScene; onCapture(): void }) {
  const tool = useStore(scene.state, state => state.tool);
  const canUndo = useStore(scene.state, state => state.canUndo);
  const canRedo = useStore(scene.state, state => state.canRedo);
  const zoomPct = useStore(scene.state, state => state.zoomPct);
  const isFraming = useStore(scene.state, state => state.framing !== undefined);
  const { viewport } = scene;
  if (isFraming) return null;
  return (
    <div role="toolbar" aria-label="标注工具" className={`cx-panel ${styles.dock}`}>
      <DockButton name="缩小" onClick={viewport.zoomOut}>
        <ZoomOut />
      </DockButton>
      <Tooltip content="恢复 100%">
        <button type="button" className={styles.zoom} onClick={viewport.reset100}>
          {zoomPct}%
        </button>
      </Tooltip>
      <DockButton name="放大" onClick={viewport.zoomIn}>
        <ZoomIn />
      </DockButton>
      <DockButton name="适配" tip="适配画布" onClick={scene.fit}>
        <Maximize />
      </DockButton>
      <hr />
      {RETOUCH_TOOLS.map(({ id, key, name, label }) => {
        const Icon = icons[id];
        return (
          <Fragment key={id}>
            {(id === 'brush' || id === 'eraser') && <hr />}
            <DockButton
              name={name}
              tip={`${label} (${key})`}
              text={name}
              shortcut={key}
              active={tool === id}
              onClick={() => scene.setTool(id)}
            >
              <Icon />
            </DockButton>
          </Fragment>
        );
      })}
      <hr />
      <DockButton name="截图" tip="截图：把当前画布截进右侧输入区" text="截图" onClick={onCapture}>
        <Crop />
      </DockButton>
      <hr />
      <DockButton name="撤销" tip="撤销 (Ctrl+Z)" disabled={!canUndo} onClick={scene.undo}>
        <Undo2 />
      </DockButton>
      <DockButton name="重做" tip="重做 (Ctrl+Shift+Z)" disabled={!canRedo} onClick={scene.redo}>
        <Redo2 />
      </DockButton>
      <DockButton name="删除选中" tip="删除选中 (Delete)" onClick={scene.deleteSelection}>
        <Trash2 />
      </DockButton>
    </div>
  );
}
