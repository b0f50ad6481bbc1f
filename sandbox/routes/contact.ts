import type { SandboxContext } from '../context';
import { succeed } from '../site/access';

/** How users reach the maker: here nobody answers, but the codes can be scanned. */
export function addContactRoutes({ router }: SandboxContext): void {
  const method = async (label: string, id: string, description: string) => {
    // The library loads only for this request, since the studio's start waits for the sandbox.
    const { toDataURL } = await import('qrcode');
    const qrCodeUrl = await toDataURL(`practice:${id}`, { margin: 1, width: 320 });
    return { label, description, value: `微信号：${id}`, qrCodeUrl };
  };
  router.on('GET /api/contact', async () =>
    succeed({
      title: '官方群',
      description: '练习服务里的示例群，不会有人回复',
      methods: [
        await method('交流群', 'tavrel-practice', ''),
        await method('客服', 'tavrel-help', '示例客服，不会有人回复'),
      ],
    }),
  );
}
