import { Eraser, Trash2, Undo2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { keysOf } from '@/common/keysOf';
import { Button } from '@/kit/controls/Button';
import { Slider } from '@/kit/controls/Slider';
import { TogglePill } from '@/kit/controls/TogglePill';
import { frameSizeOf, withFrame } from '../board/geometry';
import { gridOutputSize, shownCells } from '../grid';
import { backgrounds, type Collage, frameModes, gridRatios, gridResolutions, gridSizes } from '../records';
import type { CollageSession } from '../session';
import styles from './collage.module.css';

function Choices<Value>({
  label,
  value,
  options,
  onChange,
  children,
}: {
  label: string;
  value: Value;
  options: readonly { value: Value; label: ReactNode }[];
  onChange(value: Value): void;
  children?: ReactNode;
}) {
  return (
    <fieldset className={styles.choices} aria-label={label}>
      <span className={styles.label}>{label}</span>
      {options.map(option => (
        <TogglePill
          key={String(option.value)}
          active={option.value === value}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </TogglePill>
      ))}
      {children}
    </fieldset>
  );
}

const labelOf = (resolution: number) =>
  gridResolutions.find(({ value }) => value === resolution)?.label ?? '自定义';

function GridChoices({ collage, session }: { collage: Collage; session: CollageSession }) {
  const { width, height } = gridOutputSize(collage);
  return (
    <>
      <Choices
        label="宫格"
        value={collage.gridSize}
        options={gridSizes.map(size => ({ value: size, label: `${size}×${size}` }))}
        onChange={session.setGridSize}
      />
      <Choices
        label="比例"
        value={collage.ratio}
        options={keysOf(gridRatios).map(ratio => ({ value: ratio, label: ratio }))}
        onChange={ratio => session.change({ ratio })}
      />
      <Choices
        label="分辨率"
        value={collage.resolution}
        options={gridResolutions}
        onChange={resolution => session.change({ resolution })}
      >
        <output className={styles.size}>
          {labelOf(collage.resolution)} · {width}×{height}
        </output>
      </Choices>
    </>
  );
}

function FrameChoices({ collage, session }: { collage: Collage; session: CollageSession }) {
  const size = frameSizeOf(collage);
  return (
    <>
      <Choices
        label="画框"
        value={collage.frame}
        options={keysOf(frameModes).map(mode => ({ value: mode, label: frameModes[mode] }))}
        onChange={frame => session.change(withFrame(collage, { frame }))}
      />
      {size && (
        <div className={styles.choices}>
          <Slider
            className={styles.slider}
            label="分辨率"
            value={collage.frameSize}
            min={1920}
            max={3840}
            step={160}
            showValue={false}
            onChange={frameSize => session.change(withFrame(collage, { frameSize }))}
          />
          <output className={styles.size}>
            {labelOf(collage.frameSize)} · {size.width}×{size.height}
          </output>
        </div>
      )}
    </>
  );
}

export function CollageToolbar({ session }: { session: CollageSession }) {
  const { layout, collage, canUndo, cell, itemId } = useStore(session.state);
  const isGrid = layout === 'grid';
  const isEmpty = isGrid ? shownCells(collage).every(picture => !picture) : collage.items.length === 0;
  const isChosen = isGrid
    ? cell !== undefined && Boolean(collage.cells[cell])
    : collage.items.some(({ id }) => id === itemId);
  const Choice = isGrid ? GridChoices : FrameChoices;
  return (
    <div className={styles.toolbar}>
      <Choice collage={collage} session={session} />
      <Choices
        label="背景"
        value={collage.background}
        options={keysOf(backgrounds).map(name => ({ value: name, label: backgrounds[name].label }))}
        onChange={background => session.change({ background })}
      />
      <div className={styles.commands}>
        <Button
          size="sm"
          variant="ghost"
          iconLeft={<Undo2 size={14} />}
          title="撤销（⌘/Ctrl+Z）"
          disabled={!canUndo}
          onClick={session.undo}
        >
          撤销
        </Button>
        <Button
          size="sm"
          variant="ghost"
          iconLeft={<Trash2 size={14} />}
          title="删除选中（Delete/Backspace）"
          disabled={!isChosen}
          onClick={session.removeChosen}
        >
          删除选中
        </Button>
        <Button
          size="sm"
          variant="ghost"
          iconLeft={<Eraser size={14} />}
          disabled={isEmpty}
          onClick={session.clear}
        >
          清空全部
        </Button>
      </div>
    </div>
  );
}
