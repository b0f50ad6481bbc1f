import { Plus } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import styles from './home.module.css';
import { ProjectCover } from './projects/ProjectCover';

const ghosts = ['dawn', 'harbour', 'ridge', 'dune'];

/** Stands in the place of the projects until there is one. */
export function EmptyHome({ onNewProject }: { onNewProject: () => void }) {
  return (
    <section className={styles.empty}>
      <div className={styles.ghosts} aria-hidden>
        {ghosts.map(id => (
          <span key={id}>
            <ProjectCover projectId={id} thumbnail={undefined} />
          </span>
        ))}
      </div>
      <EmptyState
        title="还没有项目"
        hint="创建的项目会出现在这里。已有的项目文件可以从右上方导入"
        actions={
          <Button variant="secondary" iconLeft={<Plus />} onClick={onNewProject}>
            创建第一个项目
          </Button>
        }
      />
    </section>
  );
}
