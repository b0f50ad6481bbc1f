import { toast } from '@/kit/dialogs/toast';
import { leftOriginProject } from './openProject';

/**
 * Whether the user has left the project that something was made for. Tells him what he misses there, in place of the toast
 * with this id if there is one.
 */
export function hasLeftProject(originId: string | undefined, label: string, toastId?: string): boolean {
  const hasLeft = leftOriginProject(originId);
  if (hasLeft) toast.warning(`已离开原项目，${label}没有插入画布`, { id: toastId });
  return hasLeft;
}
