import { FolderOpen } from 'lucide-react';
import { Button } from '../controls/Button';
import { Badge, type BadgeStatus } from '../status/Badge';
import { Banner, type BannerProps } from '../status/Banner';
import { EmptyState } from '../status/EmptyState';
import { ErrorCard } from '../status/ErrorCard';
import { LazyImage } from '../status/LazyImage';
import { Skeleton, Spinner } from '../status/Loading';
import { ProgressBar } from '../status/ProgressBar';
import { Specimen } from './Specimen';

const banners: [BannerProps['variant'], string][] = [
  ['info', '新版本将在退出后安装'],
  ['ok', '素材已全部同步'],
  ['warn', '磁盘剩余空间不足 2 GB'],
  ['err', '无法连接云端'],
  ['brand', '新的视频模型已上线'],
];
const statuses: [BadgeStatus, string][] = [
  ['info', '排队中'],
  ['ok', '已完成'],
  ['warn', '即将过期'],
  ['err', '失败'],
  ['brand', '生成中'],
  ['idle', '未开始'],
];
const doNothing = () => {};

export function StatusSpecimens() {
  return (
    <>
      <Specimen name="ProgressBar">
        <ProgressBar value={62} />
        <ProgressBar value={30} size="sm" />
        <ProgressBar />
      </Specimen>
      <Specimen name="Badge">
        {statuses.map(([status, label]) => (
          <Badge key={status} tone="status" status={status}>
            {label}
          </Badge>
        ))}
        <Badge />
        <Badge count={7} />
        <Badge count={120} />
        <Badge count={3} status="err" />
      </Specimen>
      <Specimen name="Spinner, Skeleton, LazyImage">
        <Spinner />
        <Spinner size={24} />
        <Skeleton width={120} />
        <Skeleton width={48} height={48} radius={10} />
        <LazyImage src="data:image/png;base64,AA" alt="损坏的图片" style={{ width: 72, height: 48 }} />
      </Specimen>
      <Specimen name="Banner" wide>
        {banners.map(([variant, text]) => (
          <Banner key={variant} variant={variant} className="block" onClose={doNothing}>
            {text}
          </Banner>
        ))}
        <Banner
          variant="info"
          className="block"
          action={
            <Button size="sm" variant="secondary">
              查看
            </Button>
          }
        >
          这条提示带有操作
        </Banner>
      </Specimen>
      <Specimen name="EmptyState" wide>
        <EmptyState
          icon={<FolderOpen />}
          title="还没有项目"
          hint="新建一个项目，把想法放到画布上"
          actions={<Button>新建项目</Button>}
        />
        <EmptyState size="sm" icon={<FolderOpen />} title="没有匹配的素材" hint="换个关键词试试" />
      </Specimen>
      <Specimen name="ErrorCard" wide>
        <ErrorCard
          className="block"
          title="生成失败"
          note={'余额不足\n请充值后重试'}
          detail="HTTP 402 insufficient_quota"
          wayOut={{ label: '充值', go: doNothing }}
          onRetry={doNothing}
          onReconnect={doNothing}
          onDismiss={doNothing}
          onSolution={doNothing}
          onFeedback={doNothing}
          onContactService={doNothing}
          onCopyError={async () => true}
        />
        <ErrorCard
          className="block"
          title="网络中断"
          onClose={doNothing}
          onRetry={doNothing}
          retryBusy
          onHelp={doNothing}
          onFeedback={doNothing}
          feedbackDone
          feedbackReviewable
        />
      </Specimen>
    </>
  );
}
