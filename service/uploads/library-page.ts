/*
 * Shows the upload form for the private library and turns the posted pictures into private works.
 * The GET handler draws the form with a script that posts it and swaps in the result. The POST
 * handler checks the user, reads the pictures, creates one work for each that was taken and waits
 * for storing to end before it counts successes. Pictures refused on reading and works that failed
 * in storing are reported separately on the result page.
 */
import { checkGates } from '../accounts/gates.ts';
import { type Handler, openGet, openPost, type Route } from '../core/area.ts';
import { nextMoment } from '../core/moments.ts';
import { readEach } from '../core/picture-files.ts';
import { mostFiles, tooManyFiles } from '../core/read-call.ts';
import { html } from '../pages/markup.ts';
import { forMembers, isInApp, sitePage } from '../pages/site-page.ts';
import { WorkDesk } from '../works/desk.ts';
import { Library } from '../works/library.ts';
import { markFor, newPictureId } from '../works/picture.ts';
import type { Work } from '../works/work.ts';
import type { UploadDesk } from './desk.ts';
import { readPhoto } from './read-photo.ts';

/**
 * Used for both routes and the form's action, which therefore can't drift apart.
 */
const path = '/upload';

/**
 * Sends the form by script and puts the result in its place, so that "back" doesn't lead to an empty form. A
 * refusal comes as JSON: its message shows in the form, which keeps the chosen files.
 */
const inPlace = html`<script>
document.addEventListener('submit', async (event) => {
  event.preventDefault();
  const form = event.target;
  const [button, problem] = [form.querySelector('button'), form.querySelector('[role=alert]')];
  const refuse = (words) => {
    button.disabled = false;
    button.textContent = '上传';
    problem.textContent = words;
  };
  if (form.elements.files.files.length > ${mostFiles}) return refuse('${tooManyFiles().message}');
  button.disabled = true;
  button.textContent = '正在上传…';
  problem.textContent = '';
  try {
    const answer = await fetch(form.action, { method: 'POST', body: new FormData(form) });
    const text = await answer.text();
    if (answer.redirected) location.replace(answer.url);
    else if (answer.headers.get('content-type').includes('json')) refuse(JSON.parse(text).message);
    else document.body.replaceWith(new DOMParser().parseFromString(text, 'text/html').body);
  } catch {
    refuse('没有收到结果。先到私人图库看看有没有，再重新上传。');
  }
});
</script>`;

/** The web page for uploads, so far for the private library only. */
export const libraryPage = (desk: UploadDesk): Route[] => {
  const { context, works, storing } = desk;
  const library = new Library(new WorkDesk(context));

  const show: Handler = (call) => {
    // Any other destination, or none, gets a page saying that web uploads aren't open yet.
    if (call.query.get('dest') !== 'library') {
      const body = html`<h1>上传作品</h1><p class="lead">网页上传还没有开放。</p><a class="button" href="/">回到首页</a>`;
      return sitePage(call, '上传作品', body);
    }
    // Checked before the form is drawn, so users whom the library turns away don't choose files in
    // vain.
    library.admit(call.userId);
    // The form is complete in itself: where scripts don't run, the browser posts it and opens the
    // result as a normal page.
    const body = html`<h1>上传至私人图库</h1><p class="lead">只有你自己看得到，直到你把它们释放到公共图库。</p>
<form method="post" action="${path}?dest=library" enctype="multipart/form-data">
<input type="file" name="files" accept="image/jpeg,image/png,image/webp" aria-label="选择图片" multiple required>
<button>上传</button><p role="alert"></p></form>${inPlace}`;
    return sitePage(call, '上传至私人图库', body);
  };

  const take: Handler = async (call) => {
    // This check and the gates come before the files are read, so a refused request costs no
    // picture work.
    desk.admit(call);
    const account = desk.accounts.get(call.userId);
    checkGates(account, call, context.now().getTime());
    const { watermark, training, shootingParamsPublic } = account.preferences;
    const mark = markFor(account, watermark);
    const files = call.files.filter(({ field }) => field === 'files');
    // One unsuitable picture doesn't stop the rest: its refusal is kept for the result page, and
    // the loop below handles those in `taken`.
    const { taken, refusals } = await readEach(files, async (file) => ({ file, ...(await readPhoto(file)) }));
    // Asked again because time has passed since the form was shown and while the pictures were
    // read. No await lies between this check and the last `storing.add`, so no other request can
    // slip in.
    library.admit(call.userId);
    const made: string[] = [];
    // Each picture starts as an untitled private work without tags. Watermark, training and camera
    // settings follow the account's preferences, while the AI mark follows the photo's label. A
    // position in the photo isn't used: `placeId` stays null.
    for (const { file, width, height, params, hasAiLabel, ending } of taken) {
      const work: Work = {
        id: works.newId(),
        ownerId: call.userId,
        createdAt: nextMoment(context),
        title: '未命名',
        state: 'private',
        picture: { id: newPictureId(), width, height, hasOriginal: true, ...mark },
        tags: [],
        placeId: null,
        lightingUrl: '',
        params,
        areParamsPublic: shootingParamsPublic,
        isKeptFromTraining: !training,
        pose: null,
        isAi: hasAiLabel,
        hasAiLabel,
        likes: [],
        favorites: [],
        views: [],
      };
      // The id is noted because the outcome of storing is looked up by it later.
      made.push(work.id);
      storing.add(work, context.store.keepFile(file, ending));
    }
    // Without this wait, works still being stored would pass as successes, since the count below
    // subtracts only those marked 'failed'.
    await storing.settled;
    // With 5 files chosen, one refused on reading and one failing in storing, `made` holds 4,
    // `failed` is 1 and the page reports 3 as uploaded.
    const failed = made.filter((id) => storing.statusOf(id, call.userId)?.status === 'failed').length;
    const stored = made.length - failed;
    const body = html`<h1>已上传 ${stored} 张</h1><p class="lead">${failed > 0 && `${failed} 张没有保存成功，请重新上传。`}</p>
${refusals.map((refusal) => html`<p>${refusal}</p>`)}
${!isInApp(call) && html`<a class="button" href="/library">去私人图库</a>`}`;
    return sitePage(call, '已上传', body);
  };

  return [openGet(path, forMembers(show)), openPost(path, forMembers(take))];
};
