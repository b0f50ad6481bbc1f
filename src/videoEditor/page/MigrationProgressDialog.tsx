import { Modal } from '@/kit/overlays/Modal';
import { Spinner } from '@/kit/status/Loading';
import { useEditor } from '../core/hooks/useEditor';
import styles from './page.module.css';

const stayOpen = () => {};

export function MigrationProgressDialog() {
  const { isMigrating, fromVersion, toVersion, projectName } = useEditor(({ project }) =>
    project.getMigrationState(),
  );
  if (!isMigrating) return null;
  // The dialog's own title would bring a close button.
  return (
    <Modal open onClose={stayOpen} width={380}>
      <div role="status" className={styles.migration}>
        <h2>{projectName ? '正在更新项目' : '正在更新多个项目'}</h2>
        <p>{`正在将${projectName ? `「${projectName}」` : '项目'}从 v${fromVersion} 升级到 v${toVersion}`}</p>
        <Spinner size={24} />
      </div>
    </Modal>
  );
}
