import { BUILD_SETTINGS } from '../../build-settings.ts';

/** The captcha service's own interface, as far as it is used here. */
interface CaptchaService {
  render(
    host: HTMLElement,
    options: {
      sitekey: string;
      size: 'invisible';
      callback: (token: string) => void;
      'error-callback': () => void;
    },
  ): string;
  remove(widget: string): void;
}

declare global {
  var turnstile: CaptchaService | undefined;
}

const SCRIPT_ID = 'cf-turnstile-script';

/** Once for the document, however many forms it shows. */
export function addCaptchaScript(): void {
  if (document.getElementById(SCRIPT_ID)) return;
  const script = document.createElement('script');
  script.id = SCRIPT_ID;
  script.async = true;
  script.src = `${BUILD_SETTINGS.captchaScript}?render=explicit`;
  document.head.append(script);
}

/** Proves that a person is there, anew for each time that something is sent. */
export class Captcha {
  #widget: string | null = null;

  token(host: HTMLElement | null): Promise<string> {
    const service = globalThis.turnstile;
    const sitekey = BUILD_SETTINGS.captchaSiteKey;
    if (!service || !host || !sitekey) return Promise.reject(new Error('turnstile-unavailable'));
    this.#remove(service);
    return new Promise((resolve, reject) => {
      this.#widget = service.render(host, {
        sitekey,
        size: 'invisible',
        callback: resolve,
        'error-callback': () => reject(new Error('turnstile-failed')),
      });
    });
  }

  #remove(service: CaptchaService): void {
    if (this.#widget === null) return;
    try {
      service.remove(this.#widget);
    } catch {
      // It had gone by itself.
    }
    this.#widget = null;
  }
}
