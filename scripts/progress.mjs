/** What is being done at this moment. A terminal shows the first of it. */
const underWay = [];

/**
 * Says what is being done. A terminal also shows how long it has taken and how much of it is done, which the work tells as
 * a number from 0 to 1.
 */
export async function withProgress(announcement, work) {
  if (!process.stdout.isTTY) {
    console.log(announcement);
    return work(() => {});
  }
  const since = Date.now();
  let percent = '';
  const draw = () => {
    if (underWay[0] !== draw) return;
    const seconds = Math.round((Date.now() - since) / 1000);
    const taken = ` ${percent}${seconds} s`;
    // A line that wraps would be drawn below itself, again and again.
    const room = Math.max(0, (process.stdout.columns || 80) - taken.length - 1);
    process.stdout.write(`\r${announcement.slice(0, room)}${taken}\x1b[K`);
  };
  underWay.push(draw);
  draw();
  const timer = setInterval(draw, 500);
  try {
    return await work((share) => {
      percent = `${Math.floor(share * 100)} %, `;
    });
  } finally {
    clearInterval(timer);
    if (underWay[0] === draw) process.stdout.write('\n');
    underWay.splice(underWay.indexOf(draw), 1);
    underWay[0]?.();
  }
}
