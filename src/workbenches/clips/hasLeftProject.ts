import { toast } from '@/kit/dialogs/toast';
import { leftOriginProject } from '@/projects/open/openProject';

/** Whether the user has left the project that something was made for. Tells him what he misses there. */
export function hasLeftProject(originId: string | undefined, label: string): boolean {
  const hasLeft = leftOriginProject(originId);
  if (hasLeft) toast.warning(`已离开原项目，${label}没有添加到画布`);
  return hasLeft;
}
