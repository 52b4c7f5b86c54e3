/**
 * Supplies the English text for each finding of the app check, looked up by the finding's code
 * after the prefix `appCheck.`. The first group is about the package, its SKILL.md and its
 * modules; the `LINT_` group is about styling and coding habits within the shared desktop. No text
 * has a placeholder, so `MODULE_SYNTAX` can say only "a file" and not which one. Limits such as
 * 200 characters, 64 characters and 2GB are plain words here: editing them changes the advice, not
 * what is accepted. Names to be typed literally, such as `ostrel-app` or `svg:logo.svg`, have to
 * stay exact in any rewording.
 */
export default {
  'appCheck.SKILL_MISSING': "SKILL.md is missing or empty. Add it, with the app's front matter",
  'appCheck.SKILL_NOT_APP': 'SKILL.md does not declare an app. Put "type: ostrel-app" in its front matter',
  'appCheck.FM_MISSING': 'A required field of SKILL.md is empty or has a value that is not accepted. Fill it in',
  'appCheck.FM_BAD_ID':
    'The id must be 1 to 64 lower-case letters, digits, ".", "_" or "-", and begin with a letter or digit',
  'appCheck.FM_RESERVED_PREFIX': 'Ids that begin with "mivo." belong to apps installed from the market. Choose another',
  'appCheck.FM_BAD_NAME':
    "The name in SKILL.md, the folder's name and the id to publish must be the same. Rename one of them",
  'appCheck.FM_BAD_ICON': 'The icon must be an emoji, or "svg:logo.svg" for the app\'s own logo',
  'appCheck.FM_BAD_VERSION': 'The version must look like 1.2.3, and the one to publish must be the one in SKILL.md',
  'appCheck.SUMMARY_TOO_LONG':
    'The description is longer than 200 characters. Shorten it, and move the rest into the body of SKILL.md',
  'appCheck.NAME_CONFLICT_BUILTIN': 'This id belongs to a built-in app. Choose another',
  'appCheck.NAME_CONFLICT_TITLE': 'Another app has this title. Give one of the two a different one',
  'appCheck.NAME_CONFLICT_ICON': 'Another app has this icon. Give one of the two a different emoji, or a logo.svg',
  'appCheck.LOGO_MISSING': 'The icon is "svg:logo.svg", but there is no logo.svg. Add it, or use an emoji',
  'appCheck.LOGO_NOT_SVG': 'logo.svg is not an SVG image. It needs an <svg> root element',
  'appCheck.APPJS_MISSING': 'app.js is missing or empty. Add it, with a default export that has a mount function',
  'appCheck.APPJS_TOO_LARGE': 'app.js is too large. Split it into modules under app/, and move data to assets/',
  'appCheck.SYNTAX': 'app.js is not a valid ES module. Mend its syntax',
  'appCheck.MODULE_SYNTAX': 'A file is not a valid ES module. Mend its syntax',
  'appCheck.NO_DEFAULT_EXPORT': 'app.js has no default export. Export the app with "export default"',
  'appCheck.NO_MOUNT': 'app.js has no mount function. Add mount(ctx) to its default export',
  'appCheck.IMPORT_BOUNDARY':
    'An import crosses a boundary. Import only .js files: the front end from app/ and shared/, the service from service/ and shared/, shared code from shared/',
  'appCheck.EXTERNAL_IMPORT':
    "Apps have no dependencies, and only a service may import Node's built-in modules, by a literal name. Put the code in the package, or load a library through os",
  'appCheck.SERVICEJS_SYNTAX': 'service.js is not a valid ES module. Mend its syntax',
  'appCheck.SERVICEJS_TOO_LARGE': 'service.js is too large. Split it into modules under service/',
  'appCheck.SERVICEJS_NO_START': 'service.js cannot be started. Export a function as its default, or one named start',
  'appCheck.SERVICEJS_NO_CHANNEL':
    'The service never opens its channel, so it would never be ready. Call createService in it',
  'appCheck.SERVICE_MISSING': 'The app opens its own service, but has no service.js. Add it, or remove the call',
  'appCheck.PKG_BAD_FILE':
    'A package holds no links, and only .js files in app/, service/ and shared/. Replace a link by its file, and move other files to assets/',
  'appCheck.PKG_EXTRA_FILE':
    'A published app holds only SKILL.md, app.js, logo.svg, service.js, app/, service/, shared/ and assets/. Move or remove the rest',
  'appCheck.PKG_TOO_LARGE': 'The package is larger than 2GB. Remove or compress some of its assets',
  'appCheck.NESTED_SKILL': 'Only the top of a package may hold a SKILL.md. Rename or remove this one',

  'appCheck.LINT_FIXED': 'Fixed positioning breaks out of the window. Use position: absolute within the app',
  'appCheck.LINT_VIEWPORT_UNIT': 'vh and vw measure the page, not the window. Use percentages or flex layout',
  'appCheck.LINT_TELEPORT_BODY':
    "What is moved to the page's body loses its styles and leaves the window. Keep it inside the app",
  'appCheck.LINT_GLOBAL_LISTENER':
    "A listener on the window or the document hears every app. Listen on the app's own element",
  'appCheck.LINT_LOCALSTORAGE': 'localStorage is shared by all apps and stays in one browser. Use os.storage',
  'appCheck.LINT_BG_HARDCODED': 'A black or white background suits only one theme. Use a token such as var(--bg-soft)',
  'appCheck.LINT_OVERLAY_WEAK_BG':
    'What lies below would show through this overlay. Use the class va-overlay, or var(--bg-glass-drop)',
  'appCheck.LINT_VA_PREFIX':
    'Classes that begin with "va-" are the shell\'s layout utilities. Style a class of your own',
  'appCheck.LINT_LLM_NO_MODEL':
    'This call of the llm tool names no model. Let the user choose one, and pass it as model',
  'appCheck.LINT_MODEL3D_BARE': '3D models differ in what they take. Filter them by input as well as by capability',
  'appCheck.LINT_ERROR_CLASS':
    'The shell takes the classes error and err for a failure of the app. Use them only for errors',
  'appCheck.LINT_SERVICE_JSON_STRING':
    "String() turns a service's bytes into a list of numbers. Decode them with TextDecoder first",
  'appCheck.LINT_CSS_REDEFINE':
    "This rule restyles one of the shell's controls throughout the app. Scope it under a class of your own",
  'appCheck.LINT_CSS_MISSING_CLASS':
    'The app\'s css tier does not provide this class. Style it yourself, or set "css: full"',
  'appCheck.LINT_CSS_NO_UTILS':
    'With "css: none" there are no layout utilities. Write the layout yourself, or set "css: minimal"',
  'appCheck.LINT_CSS_VALUE': 'css must be full, minimal or none. Anything else is treated as full',
  'appCheck.LINT_SHARED_DOM':
    'Shared code also runs in the service, which has no document or window. Move this part to app/',
} as const;
