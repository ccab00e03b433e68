/*
 * Collects the licence texts of the installed packages that are not only for development, and
 * writes them into one file. npm's list in node_modules names the folders. Each of them is
 * searched for licence files, as is each folder in its "vendor", and a package without such a file
 * gets a text made from its package.json. The texts are the keys of a map to the libraries that
 * share them, so equal ones become one chapter. The packages have to be installed before, since
 * that list is read without asking whether it exists.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { PROJECT } from './project.mjs';

const FILE = 'public/licences.txt';
/**
 * Only the start of a name counts, in any case: "LICENSE-MIT.txt" and "Unlicense" match,
 * "third-party-licenses.txt" does not.
 */
const LICENCE = /^((un)?licen[cs]e|copying|notice)/i;

/** Writes down the licences of all libraries that the station is made with, each text once, for the page to show. */
export function writeLicences() {
  const lock = JSON.parse(readFileSync(join(PROJECT, 'node_modules/.package-lock.json'), 'utf8'));
  const librariesByText = new Map();
  // The libraries are a set, so one that is installed twice in the same version and with the same
  // text is named once.
  const add = (library, text) => librariesByText.set(text, (librariesByText.get(text) ?? new Set()).add(library));
  for (const [path, { version, license, dev }] of Object.entries(lock.packages)) {
    const folder = join(PROJECT, path);
    if (dev || !existsSync(folder)) continue;
    const library = `${path.split('node_modules/').at(-1)} ${version}`;
    add(library, licenceIn(folder) ?? usualLicence(license, folder));
    for (const part of foldersIn(join(folder, 'vendor'))) {
      const text = licenceIn(part);
      // A vendored folder without a licence file is passed over, as the package around it has its
      // own entry already.
      if (text !== null) add(`${basename(part)}, in ${library}`, text);
    }
  }
  // A map keeps the order in which texts were added, so the same packages in the same order give
  // the same file.
  const chapters = [...librariesByText].map(([text, libraries]) => `${[...libraries].join('\n')}\n\n${text}\n`);
  // Without the mark in front, browsers take the file for another encoding than UTF-8.
  const all = `\ufeff${chapters.join(`\n${'-'.repeat(80)}\n\n`)}`;
  const path = join(PROJECT, FILE);
  // An unchanged file is left alone and keeps its time of change. Reading as UTF-8 keeps the mark
  // in front, so both sides of the comparison have it.
  if (!existsSync(path) || readFileSync(path, 'utf8') !== all) writeFileSync(path, all);
}

/**
 * Joins all licence files of a folder, or returns null without any. Trimming lets texts that
 * differ only in the space around them share a chapter.
 */
function licenceIn(folder) {
  const files = readdirSync(folder, { withFileTypes: true }).filter(
    (entry) => entry.isFile() && LICENCE.test(entry.name),
  );
  const texts = files.map(({ name }) => readFileSync(join(folder, name), 'utf8').trim());
  return texts.length > 0 ? texts.join('\n\n') : null;
}

/**
 * Most packages have no such folder, which gives an empty list where reading it would throw.
 */
function foldersIn(folder) {
  if (!existsSync(folder)) return [];
  const entries = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isDirectory());
  return entries.map(({ name }) => join(folder, name));
}

/** Some packages only name their licence, which wants its text passed on all the same. */
function usualLicence(name = 'not stated', folder) {
  // package.json may give the author as an object with a name or as plain text; both work below.
  const { author = 'the authors' } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  // A licence that is not in the table, such as "Apache-2.0", leaves just the line with its name.
  const text = USUAL_TEXTS[name];
  return `Licence: ${name}${text ? `\n\nCopyright (c) ${author.name ?? author}\n\n${text}` : ''}`;
}

/**
 * The keys have to be spelled exactly as packages write them in their "license" field.
 */
const USUAL_TEXTS = {
  MIT: `Permission is hereby granted, free of charge, to any person obtaining a copy of this software and associated documentation files (the "Software"), to deal in the Software without restriction, including without limitation the rights to use, copy, modify, merge, publish, distribute, sublicense, and/or sell copies of the Software, and to permit persons to whom the Software is furnished to do so, subject to the following conditions:

The above copyright notice and this permission notice shall be included in all copies or substantial portions of the Software.

THE SOFTWARE IS PROVIDED "AS IS", WITHOUT WARRANTY OF ANY KIND, EXPRESS OR IMPLIED, INCLUDING BUT NOT LIMITED TO THE WARRANTIES OF MERCHANTABILITY, FITNESS FOR A PARTICULAR PURPOSE AND NONINFRINGEMENT. IN NO EVENT SHALL THE AUTHORS OR COPYRIGHT HOLDERS BE LIABLE FOR ANY CLAIM, DAMAGES OR OTHER LIABILITY, WHETHER IN AN ACTION OF CONTRACT, TORT OR OTHERWISE, ARISING FROM, OUT OF OR IN CONNECTION WITH THE SOFTWARE OR THE USE OR OTHER DEALINGS IN THE SOFTWARE.`,

  'BSD-3-Clause': `Redistribution and use in source and binary forms, with or without modification, are permitted provided that the following conditions are met:

1. Redistributions of source code must retain the above copyright notice, this list of conditions and the following disclaimer.

2. Redistributions in binary form must reproduce the above copyright notice, this list of conditions and the following disclaimer in the documentation and/or other materials provided with the distribution.

3. Neither the name of the copyright holder nor the names of its contributors may be used to endorse or promote products derived from this software without specific prior written permission.

THIS SOFTWARE IS PROVIDED BY THE COPYRIGHT HOLDERS AND CONTRIBUTORS "AS IS" AND ANY EXPRESS OR IMPLIED WARRANTIES, INCLUDING, BUT NOT LIMITED TO, THE IMPLIED WARRANTIES OF MERCHANTABILITY AND FITNESS FOR A PARTICULAR PURPOSE ARE DISCLAIMED. IN NO EVENT SHALL THE COPYRIGHT HOLDER OR CONTRIBUTORS BE LIABLE FOR ANY DIRECT, INDIRECT, INCIDENTAL, SPECIAL, EXEMPLARY, OR CONSEQUENTIAL DAMAGES (INCLUDING, BUT NOT LIMITED TO, PROCUREMENT OF SUBSTITUTE GOODS OR SERVICES; LOSS OF USE, DATA, OR PROFITS; OR BUSINESS INTERRUPTION) HOWEVER CAUSED AND ON ANY THEORY OF LIABILITY, WHETHER IN CONTRACT, STRICT LIABILITY, OR TORT (INCLUDING NEGLIGENCE OR OTHERWISE) ARISING IN ANY WAY OUT OF THE USE OF THIS SOFTWARE, EVEN IF ADVISED OF THE POSSIBILITY OF SUCH DAMAGE.`,

  ISC: `Permission to use, copy, modify, and/or distribute this software for any purpose with or without fee is hereby granted, provided that the above copyright notice and this permission notice appear in all copies.

THE SOFTWARE IS PROVIDED "AS IS" AND THE AUTHOR DISCLAIMS ALL WARRANTIES WITH REGARD TO THIS SOFTWARE INCLUDING ALL IMPLIED WARRANTIES OF MERCHANTABILITY AND FITNESS. IN NO EVENT SHALL THE AUTHOR BE LIABLE FOR ANY SPECIAL, DIRECT, INDIRECT, OR CONSEQUENTIAL DAMAGES OR ANY DAMAGES WHATSOEVER RESULTING FROM LOSS OF USE, DATA OR PROFITS, WHETHER IN AN ACTION OF CONTRACT, NEGLIGENCE OR OTHER TORTIOUS ACTION, ARISING OUT OF OR IN CONNECTION WITH THE USE OR PERFORMANCE OF THIS SOFTWARE.`,
};
