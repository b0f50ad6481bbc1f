import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { Slider } from '@/kit/controls/Slider';
import { ASPECT_RATIOS } from '../constants';
import type { EditorTool } from '../records';
import { ExportSizePanel } from './ExportSizePanel';
import styles from './editor.module.css';
import { Field, FillColor, Hint, type PaneProps, StrokeColor, StrokeWidth } from './paneFields';
import { SelectedObjectPane } from './SelectedObjectPane';

function BrushPane({ session }: PaneProps) {
  return (
    <>
      <StrokeColor session={session} />
      <StrokeWidth session={session} />
      <Hint>按住拖动来绘制。选中画好的线条，可以修改它的样式。</Hint>
    </>
  );
}

function ShapePane({ session }: PaneProps) {
  return (
    <>
      <StrokeColor session={session} />
      <FillColor session={session} />
      <StrokeWidth session={session} />
      <Hint>拖动来绘制，松手后自动切回「选择」。</Hint>
    </>
  );
}

function TextPane({ session }: PaneProps) {
  return (
    <>
      <StrokeColor session={session} title="文字颜色" />
      <Hint>点击图片添加文字，双击文字修改。</Hint>
    </>
  );
}

function MosaicPane({ session }: PaneProps) {
  const blockSize = useStore(session.state, state => state.mosaicBlockSize);
  return (
    <>
      <Slider
        label="块大小"
        min={4}
        max={30}
        step={1}
        value={blockSize}
        onChange={session.setMosaicBlockSize}
      />
      <Hint>框选需要打码的区域。</Hint>
    </>
  );
}

function CropPane({ session }: PaneProps) {
  const ratio = useStore(session.state, state => state.selectedRatio);
  return (
    <>
      <Field title="裁剪比例">
        <div className={styles.chips}>
          {ASPECT_RATIOS.map(({ label, value }) => (
            <Chip key={label} selected={ratio === value} onSelect={() => session.selectRatio(value)}>
              {label}
            </Chip>
          ))}
        </div>
      </Field>
      <div className={styles.pair}>
        <Button variant="secondary" onClick={session.cancelCrop}>
          取消
        </Button>
        <Button onClick={() => void session.applyCrop()}>应用裁剪</Button>
      </div>
      <Hint>拖动边框调整范围，拖动框内移动。应用后可以撤销。</Hint>
    </>
  );
}

const panes: Record<EditorTool, (props: PaneProps) => ReactNode> = {
  move: SelectedObjectPane,
  brush: BrushPane,
  rect: ShapePane,
  circle: ShapePane,
  arrow: ShapePane,
  text: TextPane,
  mosaic: MosaicPane,
  crop: CropPane,
  resize: ExportSizePanel,
};

/** The settings of the active tool. */
export function EditorPropsPanel({ session }: PaneProps) {
  const Pane = panes[useStore(session.state, state => state.tool)];
  return (
    <aside className={styles.panel} aria-label="属性">
      <Pane session={session} />
    </aside>
  );
}
