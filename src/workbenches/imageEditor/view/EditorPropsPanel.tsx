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
      <Hint>在画布上按住拖拽自由绘制。选中已画对象时样式回填此面板。</Hint>
    </>
  );
}

function ShapePane({ session }: PaneProps) {
  return (
    <>
      <StrokeColor session={session} />
      <FillColor session={session} />
      <StrokeWidth session={session} />
      <Hint>拖拽绘制。箭头=线+三角头，拖动实时定向；松手自动切回「选择」。</Hint>
    </>
  );
}

function TextPane({ session }: PaneProps) {
  return (
    <>
      <StrokeColor session={session} title="文字颜色" />
      <Hint>点画布落「输入文字」（黑体 · 加粗 · 40px，色=当前描边色）；双击进入行内编辑。文字无粗细档。</Hint>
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
      <Hint>{'框选区域→像素化打码。区域 <5px 忽略。'}</Hint>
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
      <Hint>
        预置框=图像 90% 居中；8
        控制点缩放、框内拖移；比例锁定即时重排。应用=位图重载（裁剪前后双态入历史，可撤销）。
      </Hint>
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

/** What can be set for the active tool. */
export function EditorPropsPanel({ session }: PaneProps) {
  const Pane = panes[useStore(session.state, state => state.tool)];
  return (
    <aside className={styles.panel} aria-label="属性">
      <Pane session={session} />
    </aside>
  );
}
