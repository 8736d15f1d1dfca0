import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { CaptureView } from './views.ts';

const FONT = 'system-ui,sans-serif';

/** The client in the window that it stands in: our own plain drawing of one. */
export function windowAround(png: Buffer, { id, bar, title = '' }: CaptureView): string {
  const dots = '<i></i><i></i><i></i>';
  const face = id === 'web' ? `${dots}<b>${title}</b>` : `${dots}<span>${title}</span>`;
  return `<style>
    body{margin:0;background:#131c23}
    header{display:flex;align-items:center;gap:8px;height:${bar}px;padding:0 14px;box-sizing:border-box;
      background:#e4e9ec;color:#26343d;font:13px ${FONT}}
    i{width:11px;height:11px;border-radius:50%;background:#a9b5bd}
    b{flex:1;margin-left:14px;padding:6px 14px;border-radius:14px;background:#fff;font-weight:400}
    span{flex:1;margin-right:57px;text-align:center;font-weight:600}
    img{display:block;width:100%}
  </style><header>${face}</header><img src="data:image/png;base64,${png.toString('base64')}">`;
}

/** A headline beside the application on a phone and a larger screen. */
export function shareCard({ title, line }: { title: string; line: string }, shots: string): string {
  const source = (id: string) =>
    `data:image/webp;base64,${readFileSync(join(shots, `dudariva-${id}-chart-lg.webp`)).toString('base64')}`;
  const device = (id: string, style: string) =>
    `<img src="${source(id)}" style="position:absolute;border:8px solid #27323a;background:#27323a;object-fit:cover;${style}">`;
  return `<body data-card style="margin:0;width:1200px;height:630px;position:relative;overflow:hidden;background:#0b1116;color:#fff;font-family:${FONT}">
    <h1 style="position:absolute;left:64px;top:48px;margin:0;font-size:58px;font-weight:650;letter-spacing:-.02em">${title}</h1>
    <p style="position:absolute;left:66px;top:128px;margin:0;color:#9db0bc;font-size:24px">${line}</p>
    ${device('web', 'left:560px;top:206px;width:600px;height:376px;border-radius:14px')}
    ${device('desktop', 'left:64px;top:226px;width:420px;height:273px;border-radius:12px')}
    ${device('ipad', 'left:330px;top:300px;width:340px;height:255px;border-width:13px;border-radius:22px')}
    ${device('iphone', 'left:216px;top:306px;width:136px;height:296px;border-radius:24px')}
  </body>`;
}
