import { Modal } from '@/kit/overlays/Modal';
import styles from './editor.module.css';

const groups = {
  基础操作: {
    撤销: '⌘/Ctrl + Z',
    重做: '⌘⇧Z 或 Ctrl+Y',
    删除选中对象: 'Delete / ⌫',
    复制对象: '⌘/Ctrl + C',
    '粘贴对象（+10,+10 偏移）': '⌘/Ctrl + V',
  },
  视图控制: {
    缩放对象: '拖动角控制点',
    旋转对象: '拖动顶部旋转控制点',
    '取消裁剪 / 关帮助': 'Esc',
  },
};

export function ShortcutHelp({ show, onClose }: { show: boolean; onClose(): void }) {
  return (
    <Modal open={show} title="快捷键帮助" width={420} scrimClosable onClose={onClose}>
      {Object.entries(groups).map(([title, rows]) => (
        <section key={title} className={styles.help}>
          <h3>{title}</h3>
          <dl className={`cx-stack cx-near ${styles.properties}`}>
            {Object.entries(rows).map(([action, keys]) => (
              <div key={action}>
                <dt>{action}</dt>
                <dd>{keys}</dd>
              </div>
            ))}
          </dl>
        </section>
      ))}
    </Modal>
  );
}
