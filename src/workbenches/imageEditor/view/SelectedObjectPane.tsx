import { useState } from 'react';
import { useStore } from 'zustand';
import { Button } from '@/kit/controls/Button';
import { DEFAULT_MANNEQUIN_COLOR, MANNEQUIN_COLORS } from '../constants';
import type { EditorSession } from '../editorSession';
import type { ObjectKind } from '../records';
import { SwatchRow } from './ColorSwatches';
import styles from './editor.module.css';
import { Field, FillColor, Hint, StrokeColor, StrokeWidth } from './paneFields';

const kindNames: Record<ObjectKind, string> = {
  mannequin: '参考假人',
  text: '文字',
  shape: '形状',
  line: '形状',
};

const mannequinColors = MANNEQUIN_COLORS.map(value => ({ value, label: `假人颜色 ${value}` }));

/** The panel of the selected object: its place, its style and its actions. */
export function SelectedObjectPane({ session }: { session: EditorSession }) {
  const selected = useStore(session.state, state => state.selected);
  const [showsOrder, setShowsOrder] = useState(false);
  if (!selected)
    return (
      <Field title="对象属性">
        <Hint>未选中对象。点击画布上的文字 / 假人对象查看属性；拖动移动，Delete 删除。</Hint>
      </Field>
    );
  const { kind, angle, width, height, x, y, mannequinColor = DEFAULT_MANNEQUIN_COLOR } = selected;
  const rows = { 类型: kindNames[kind], 旋转: `${angle}°`, 宽度: width, 高度: height, X: x, Y: y };
  const action = (label: string, run: () => void) => (
    <Button size="sm" variant="secondary" onClick={run}>
      {label}
    </Button>
  );
  return (
    <>
      <Field title="对象属性">
        <dl className={`cx-stack cx-near ${styles.properties}`}>
          {Object.entries(rows).map(([name, value]) => (
            <div key={name}>
              <dt>{name}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      </Field>
      {kind === 'mannequin' && (
        <Field title="假人颜色">
          <SwatchRow
            label="假人颜色"
            colors={mannequinColors}
            value={mannequinColor}
            onChange={session.paintMannequin}
          />
        </Field>
      )}
      {kind === 'text' && <StrokeColor session={session} title="文字颜色" />}
      {(kind === 'shape' || kind === 'line') && <StrokeColor session={session} />}
      {kind === 'shape' && <FillColor session={session} />}
      {(kind === 'shape' || kind === 'line') && <StrokeWidth session={session} />}
      <Field title="快捷操作">
        <div className={styles.buttons}>
          {action('旋转90°', session.handleObjectRotate)}
          {action('水平翻转', session.handleObjectFlipX)}
          {action('垂直翻转', session.handleObjectFlipY)}
          {action('居中', session.handleObjectCenter)}
          <Button
            size="sm"
            variant="secondary"
            aria-expanded={showsOrder}
            onClick={() => setShowsOrder(!showsOrder)}
          >
            调整层级 {showsOrder ? '▾' : '▸'}
          </Button>
          <Button size="sm" variant="danger" onClick={session.handleDelete}>
            删除
          </Button>
          {showsOrder && (
            <>
              {action('置于顶层', session.bringToFront)}
              {action('上移一层', session.bringForward)}
              {action('下移一层', session.sendBackward)}
              {action('置于底层', session.sendToBack)}
            </>
          )}
        </div>
      </Field>
    </>
  );
}
