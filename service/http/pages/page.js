/** What all these pages do with the line at their foot and with the service. */
// biome-ignore-all lint/correctness/noUnusedVariables: the scripts of the pages use them

const line = document.getElementById('message');

function say(text, failed = false) {
  line.textContent = text;
  line.classList.toggle('failed', failed);
}

function report({ msg }) {
  say(msg || '网络异常，请重试', true);
}

let isSending = false;

/** With `fields` it sends them; without them it reads. The path begins behind the service's "v1/". */
async function ask(path, fields) {
  // The refusal of a second press would hide the answer to the first.
  if (fields && isSending) return new Promise(() => {});
  const post = {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(fields),
    // A dead line never answers; browsers that lack this give up later.
    signal: AbortSignal.timeout?.(30_000),
  };
  if (fields) isSending = true;
  try {
    const response = await fetch(`../v1/${path}`, fields && post);
    const reply = await response.json();
    return response.ok ? reply : Promise.reject(reply);
  } finally {
    if (fields) isSending = false;
  }
}
