/*
 * Shows ways to begin while the open document has no nodes, and vanishes with the first one. Its
 * buttons use the same add items and upload command as the rest of the canvas.
 */
import { Upload } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { sourceCommands } from '@/canvas/view/commands/sourceCommands';
import { runCommand } from '@/canvas/view/commands/userCommands';
import { addNode, buildAddNodeItems } from '@/canvas/view/menus/addNodeItems';
import { Button } from '@/kit/controls/Button';
import styles from './editor.module.css';

/**
 * Defined once, outside the component: a new function at every render would make React subscribe
 * again each time.
 */
const subscribe = (listener: () => void) => openDocument.subscribe('nodeIds', listener);
/**
 * The snapshot is a boolean, so going from one node to two renders nothing; only a change between
 * empty and not empty does.
 */
const isCanvasEmpty = () => openDocument.nodeIds.length === 0;

/** Tells a newcomer how the first node comes about. */
export function EmptyCanvasHint() {
  if (!useSyncExternalStore(subscribe, isCanvasEmpty)) return null;
  return (
    <section aria-label="开始创作" className={styles.hint}>
      <h2>从一句话开始</h2>
      <p>在输入框里写下想要的画面，按 Enter 生成</p>
      <div>
        {buildAddNodeItems()
          .slice(0, 4)
          .map(item => (
            <Button
              key={item.key}
              variant="secondary"
              size="sm"
              iconLeft={<item.icon />}
              onClick={() => addNode(item)}
            >
              {item.label}
            </Button>
          ))}
        <Button
          variant="secondary"
          size="sm"
          iconLeft={<Upload />}
          onClick={() => runCommand(sourceCommands.upload)}
        >
          上传素材
        </Button>
      </div>
      <small className="cx-note">也可以把图片、视频、音频拖进来，或双击空白处添加节点</small>
    </section>
  );
}
