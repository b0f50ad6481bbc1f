import { errorMessage } from '@/common/errors';
import type { Desktop, GuestWindow } from '../../services';

export type WechatAuthorization = { code: string; state: string } | { error: string } | { cancelled: true };

export interface WechatAuthPage {
  /** Where WeChat lets the user confirm. */
  address: string;
  /** Where it sends them afterwards, with the code. That page is never loaded. */
  callback: string;
  expectedState: string;
}

/** The titles of the pages on which WeChat says no instead of showing its code. */
const refusalTitle = /参数错误|没有.*权限|禁止访问|访问受限|已停用/;
const refusalText = '微信开放平台拒绝了授权请求，请改用其他登录方式或联系客服';

const showAfterMs = 6000;

function readCallback(address: string, expectedState: string): WechatAuthorization {
  try {
    const query = new URL(address).searchParams;
    const code = query.get('code');
    if (query.get('state') !== expectedState) return { error: 'OAuth state 校验失败，请重试' };
    return code ? { code, state: expectedState } : { error: '微信回调缺少 code 参数' };
  } catch (error) {
    return { error: `解析回调 URL 失败: ${errorMessage(error)}` };
  }
}

/** Lets the user authorise the login in a small window. The first event that decides ends it and closes the window. */
export function openWechatAuthWindow(
  { openGuestWindow }: Pick<Desktop, 'openGuestWindow'>,
  { address, callback, expectedState }: WechatAuthPage,
): Promise<WechatAuthorization> {
  return new Promise(resolve => {
    let window: GuestWindow | undefined;
    let title = '';
    let ended = false;
    const isRefused = () => refusalTitle.test(title);

    function end(outcome: WechatAuthorization) {
      if (ended) return;
      ended = true;
      clearTimeout(timer);
      resolve(outcome);
      window?.close();
    }
    function show() {
      if (isRefused()) end({ error: refusalText });
      if (!ended) window?.show();
    }
    const timer = setTimeout(show, showAfterMs);

    openGuestWindow({
      title: '微信扫码登录',
      width: 480,
      height: 600,
      allowNavigation(target) {
        if (!target.startsWith(callback)) return true;
        end(readCallback(target, expectedState));
        return false;
      },
      onLoaded: show,
      onTitle(next) {
        title = next;
        if (isRefused()) end({ error: refusalText });
      },
      onLoadFailed(reason, target) {
        // The stopped navigation to the callback counts as aborted.
        if (reason.includes('ERR_ABORTED') || target.startsWith(callback)) return;
        end({ error: `无法连接微信开放平台: ${reason}` });
      },
      onClosed: () => end(isRefused() ? { error: refusalText } : { cancelled: true }),
    }).then(
      async opened => {
        window = opened;
        try {
          if (ended) opened.close();
          else await opened.load(address);
        } catch (error) {
          end({ error: `加载授权页失败: ${errorMessage(error)}` });
        }
      },
      // The studio also runs without a window, and then can't open one.
      () => end({ error: '无法打开微信授权窗口，请改用其他登录方式' }),
    );
  });
}
