/*
 * Fills the projects' place with a row of decorative covers and a message saying why nothing is
 * listed. The reasons are tried in order: login needed, list still being read, reading failed, and
 * only then no projects at all.
 */
import { Plus } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { useListReading } from '@/projects/lists/projectLists';
import { readListAgain } from '@/projects/maintenance/startMaintenance';
import styles from './home.module.css';
import { ProjectCover } from './projects/ProjectCover';

/**
 * Made-up project ids. No thumbnail is passed with them, so the id is all that tells one cover
 * from another.
 */
const ghosts = ['dawn', 'harbour', 'ridge', 'dune'];

interface EmptyHomeProps {
  needsLogin: boolean;
  onLogIn: () => void;
  onNewProject: () => void;
}

/** Stands in the place of the projects until there is one. */
export function EmptyHome(props: EmptyHomeProps) {
  return (
    <section className={styles.empty}>
      <div className={styles.ghosts} aria-hidden>
        {ghosts.map(id => (
          <span key={id}>
            <ProjectCover projectId={id} thumbnail={undefined} />
          </span>
        ))}
      </div>
      <WhyEmpty {...props} />
    </section>
  );
}

/** In the browser edition an account's projects come from the cloud: not read yet isn't none. */
function WhyEmpty({ needsLogin, onLogIn, onNewProject }: EmptyHomeProps) {
  const reading = useListReading();
  // Tested before the reading state, so a logged-out user gets the login button whatever the list
  // is doing.
  if (needsLogin)
    return <EmptyState title="登录后显示你的项目" actions={<Button onClick={onLogIn}>登录</Button>} />;
  if (reading === 'waiting') return <EmptyState icon={<Spinner size={24} />} title="加载中…" />;
  // A failed read offers a retry rather than a first project, since projects may exist that
  // couldn't be read.
  if (reading === 'failed') return <EmptyState title="项目列表暂时读取不到" onRetry={readListAgain} />;
  return (
    <EmptyState
      title="还没有项目"
      hint="创建的项目会出现在这里。已有的项目文件可以从右上方导入"
      actions={
        <Button variant="secondary" iconLeft={<Plus />} onClick={onNewProject}>
          创建第一个项目
        </Button>
      }
    />
  );
}
