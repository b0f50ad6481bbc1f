import { MousePointerClick, Replace } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '@/kit/controls/Button';
import { isComposingKey } from '@/kit/keys';
import { isAnyModalOpen } from '@/kit/overlays/overlayStack';
import { zLayers } from '@/kit/zLayers';
import { exitReferencePick } from '../modes/referencePick';
import styles from './picking.module.css';
import { useCanvasClass } from './useCanvasClass';

const forSlice = {
  Icon: Replace,
  title: '选一张图片替换该切片',
  exit: '取消',
  hint: '点击画布上任意图片节点即替换该格 · 按 Esc 或「取消」退出',
};

const forReferences = {
  Icon: MousePointerClick,
  title: '从画布选择参考',
  exit: '完成',
  hint: '点击节点即连线进参考，再点取消 · 完成后点「完成」或按 Esc 退出',
};

function exitOnEscape(event: KeyboardEvent) {
  if (event.key !== 'Escape' || isComposingKey(event) || isAnyModalOpen()) return;
  event.preventDefault();
  event.stopPropagation();
  exitReferencePick();
}

/** Says what a click on a node does now, and ends that. */
export function ReplaceTopBar({ isSlice }: { isSlice: boolean }) {
  useEffect(() => {
    window.addEventListener('keydown', exitOnEscape, true);
    return () => window.removeEventListener('keydown', exitOnEscape, true);
  }, []);
  useCanvasClass(styles.picking);
  const { Icon, title, exit, hint } = isSlice ? forSlice : forReferences;
  return (
    <div className={styles.top} style={{ zIndex: zLayers.CHROME }}>
      <div role="toolbar" aria-label={title} className={styles.bar}>
        <Icon size={16} />
        {title}
        <Button variant={isSlice ? 'secondary' : 'primary'} size="sm" onClick={exitReferencePick}>
          {exit}
        </Button>
      </div>
      <div className={styles.hint}>{hint}</div>
    </div>
  );
}
