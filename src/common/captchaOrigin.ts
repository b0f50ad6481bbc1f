/** Whoever serves the browser edition lets its login load a script from here. */
export const captchaOrigin = 'https://challenges.cloudflare.com';
