const { cpSync } = require('node:fs');
const { join } = require('node:path');
const { IOSConfig, withDangerousMod, withXcodeProject } = require('expo/config-plugins');

/**
 * Packs what the map needs of its own into the phone apps, where it goes by "asset://basemap/": letters, signs, coasts and
 * borders. A page finds the same files beside it, and draws letters by itself.
 */
module.exports = (config) => withBundleFolder(withAndroidAssets(config));

function withAndroidAssets(config) {
  return withDangerousMod(config, [
    'android',
    (mod) => {
      pack(mod.modRequest.projectRoot, join(mod.modRequest.platformProjectRoot, 'app/src/main/assets/basemap'));
      return mod;
    },
  ]);
}

function withBundleFolder(config) {
  return withXcodeProject(config, (mod) => {
    const { projectRoot, platformProjectRoot, projectName } = mod.modRequest;
    pack(projectRoot, join(platformProjectRoot, projectName, 'basemap'));
    IOSConfig.XcodeUtils.addResourceFileToGroup({
      filepath: `${projectName}/basemap`,
      groupName: projectName,
      isBuildFile: true,
      project: mod.modResults,
    });
    for (const file of Object.values(mod.modResults.pbxFileReferenceSection())) {
      if (file.name === '"basemap"') file.lastKnownFileType = 'folder';
    }
    return mod;
  });
}

function pack(project, target) {
  for (const folder of ['public/basemap', 'assets/basemap']) {
    cpSync(join(project, folder), target, { recursive: true });
  }
}
