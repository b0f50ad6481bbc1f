import { Check, TriangleAlert } from 'lucide-react';

export type SaveStatus = 'saved' | 'saving' | 'error';

const badges = {
  saved: { label: '已保存', className: 'tb-badge', mark: <Check size={12} aria-hidden /> },
  saving: { label: '保存中', className: 'tb-badge dirty', mark: <span className="tb-dot" /> },
  error: { label: '保存失败', className: 'tb-badge err', mark: <TriangleAlert size={12} aria-hidden /> },
};

interface SaveBadgeProps {
  status: SaveStatus;
  onClick?: () => void;
}

export function SaveBadge({ status, onClick }: SaveBadgeProps) {
  const { label, className, mark } = badges[status];
  if (!onClick || status === 'saving') {
    return (
      <span className={className}>
        {mark}
        {label}
      </span>
    );
  }
  return (
    <button type="button" className={className} onClick={onClick}>
      {mark}
      {label}
    </button>
  );
}
