/*
 * Offers the drawing tools and their settings, as changes to the same edit state the stage paints
 * from. Colour and size act on the selected text if there is one, otherwise on the pen for marks
 * to come. The shared editor bar receives a copy of `api` whose ways of saving and leaving are
 * replaced by those for drawings.
 */
import { Circle, Eraser, MoveUpRight, Pen, Redo2, Slash, Square, Type, Undo2 } from 'lucide-react';
import { useState } from 'react';
import { Slider } from '@/kit/controls/Slider';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import type { NodeView } from '../../registry/records';
import { BarSeparator, NodeToolbarButton } from '../../toolbar/barPieces';
import { EditorBar } from '../EditorBar';
import type { ImageEditApi } from '../editApi';
import { type DrawingTool, fontSizeFor } from './annotations';
import { ColourButton } from './ColourButton';
import styles from './drawing.module.css';
import { commitText, redo, restyleSelectedText, selectedText, undo } from './drawingHistory';
import { leaveDrawings } from './leaveDrawings';

/**
 * Listed in the order of the menu. `ShapeButton` takes its initial shape by position, so moving
 * the rectangle from index 2 changes that default.
 */
const shapes = [
  { tool: 'line', label: '直线', Icon: Slash },
  { tool: 'arrow', label: '箭头', Icon: MoveUpRight },
  { tool: 'rect', label: '矩形', Icon: Square },
  { tool: 'ellipse', label: '椭圆', Icon: Circle },
] as const;

export function AnnotateToolbar({ api, node }: { api: ImageEditApi; node: NodeView }) {
  // Turns the slider from pen width to font size. A text of size 40 shows as 40 / 5 = 8, and
  // `fontSizeFor(8)` gives 40 back.
  const text = selectedText(api);
  // The result is spread into a button: it lights up while its tool is the current one, and
  // chooses that tool on a click.
  const toolButton = (currentTool: DrawingTool) => ({
    active: api.currentTool === currentTool,
    onClick: () => api.change({ currentTool }),
  });
  // Text still in the entry field counts as content, because saving commits it first. Blanks alone
  // don't.
  const isBlank = api.annotations.length === 0 && !api.textEntry?.value.trim();

  // Stands in for `api.save` in the bar. The open text is committed before saving starts, so that
  // it becomes one of the marks.
  function save() {
    api.change(commitText);
    return api.save();
  }

  return (
    <EditorBar
      api={{ ...api, save, cancel: () => void leaveDrawings([node.id]) }}
      title={api.editMode === 'sketch' ? '草图' : '标注'}
      nothingToSave={isBlank && '还没有画任何内容'}
    >
      <NodeToolbarButton icon={Pen} name="画笔" {...toolButton('pen')} />
      <ShapeButton tool={api.currentTool} onChoose={currentTool => api.change({ currentTool })} />
      <NodeToolbarButton icon={Type} name="文字" {...toolButton('text')} />
      <NodeToolbarButton icon={Eraser} name="橡皮擦" {...toolButton('eraser')} />
      <BarSeparator />
      <div className={styles.pen} data-annotate-tools>
        <ColourButton
          colour={text?.color ?? api.currentColor}
          onChange={color =>
            api.change(drawing => (text ? restyleSelectedText(drawing, { color }) : { currentColor: color }))
          }
        />
        <Slider
          label={text ? '字号' : '粗细'}
          min={1}
          max={20}
          step={1}
          ticks={[]}
          showValue={false}
          value={text ? Math.round(text.fontSize / 5) : api.currentWidth}
          onChange={width =>
            api.change(drawing =>
              text ? restyleSelectedText(drawing, { fontSize: fontSizeFor(width) }) : { currentWidth: width },
            )
          }
        />
      </div>
      <BarSeparator />
      <NodeToolbarButton
        icon={Undo2}
        name="撤销"
        disabled={api.past.length === 0}
        onClick={() => api.change(undo)}
      />
      <NodeToolbarButton
        icon={Redo2}
        name="重做"
        disabled={api.future.length === 0}
        onClick={() => api.change(redo)}
      />
    </EditorBar>
  );
}

/**
 * One button stands for four tools. Clicking it opens the menu; a tool is chosen there.
 */
function ShapeButton({ tool, onChoose }: { tool: DrawingTool; onChoose(tool: DrawingTool): void }) {
  const { button, popover } = usePopoverButton('menu');
  // Remembers the last choice for the time when another kind of tool is in use. It is local, so a
  // remount starts with the rectangle again.
  const [lastShape, setLastShape] = useState<(typeof shapes)[number]>(shapes[2]);
  // After choosing the ellipse and then the pen, nothing matches `tool`, so the button keeps the
  // circle but isn't active.
  const shown = shapes.find(shape => shape.tool === tool) ?? lastShape;
  const items = shapes.map(shape => ({
    key: shape.tool,
    label: shape.label,
    icon: <shape.Icon size={16} />,
    selected: shape.tool === tool,
    onSelect() {
      setLastShape(shape);
      onChoose(shape.tool);
    },
  }));
  return (
    <>
      <NodeToolbarButton
        {...button}
        icon={shown.Icon}
        name="形状"
        tip={`形状 · ${shown.label}`}
        active={shown.tool === tool}
        menuOpen={popover.open}
      />
      <DropdownMenu {...popover} items={items} startKey={shown.tool} aria-label="形状" />
    </>
  );
}
