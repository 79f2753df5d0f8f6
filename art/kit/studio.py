"""Photographs toy scenes in Blender's path tracer, with the paints and surfaces of the game. Used for the splash screen, the landing page, the map and
the loading screens. Colours and light follow content/looks/Shaders/toy.fs.

    shot = Studio(sun=...); shot.add(shape); shot.take("picture.png", (1280, 720), eye=(0, -13, 9), target=(0, 0, 1))
"""
import math
import sys
import tempfile
from pathlib import Path

import bpy
import numpy as np
from mathutils import Euler, Matrix, Vector

sys.path.insert(0, str(Path(__file__).parent))
from toykit import ENAMEL, FELT, GLOW, PAPER, WATER, WOOD, rgb

GRAIN = Path(__file__).parents[2] / "content/looks/Textures/Grain.png"
IS_BLENDER_4 = bpy.app.version >= (4, 0)
SPECULAR = "Specular IOR Level" if IS_BLENDER_4 else "Specular"


def linear(colour):
    return np.asarray(colour, float) ** 2.2


def posed(build, shape, pose):
    """A Trotling's shape in one moment of a clip: pose = {bone: (degrees, metres)} as in clips.py."""
    world, verts, normals = {}, np.zeros_like(shape.verts), np.zeros_like(shape.normals)
    for name, (parent, head) in build.bones.items():
        turn, move = pose.get(name, ((0, 0, 0), (0, 0, 0)))
        rest = Vector(head) - Vector(build.bones[parent][1] if parent else (0, 0, 0))
        here = Matrix.Translation(rest + Vector(move)) @ Euler([math.radians(a) for a in turn]).to_matrix().to_4x4()
        world[name] = world[parent] @ here if parent else here
    total = sum(shape.weights.values())
    for name, weight in shape.weights.items():
        head = np.array(build.bones[name][1])
        matrix = np.array(world[name])
        part = (weight / total)[:, None]
        verts += part * ((shape.verts - head) @ matrix[:3, :3].T + matrix[:3, 3])
        normals += part * (shape.normals @ matrix[:3, :3].T)
    out = shape.copy()
    out.verts, out.normals = verts, normals / np.linalg.norm(normals, axis=1, keepdims=True)
    return out


class Studio:

    def __init__(self, sun="FFF0D2", sky="C4C6EE", ground="C79A82", power=1, sun_direction=(-.6, -.75, 1), soft=3):
        bpy.ops.wm.read_factory_settings(use_empty=True)
        self.scene = scene = bpy.context.scene
        scene.render.engine = "CYCLES"
        scene.view_settings.view_transform = "Standard"
        scene.cycles.use_denoising = False  # not available in every build of Blender
        scene.cycles.use_adaptive_sampling = True
        scene.cycles.adaptive_threshold = .015
        scene.cycles.max_bounces, scene.cycles.diffuse_bounces, scene.cycles.glossy_bounces = 5, 3, 2
        scene.cycles.sample_clamp_indirect = 3
        lamp = bpy.data.lights.new("Sun", "SUN")
        lamp.energy, lamp.angle, lamp.color = .98 * math.pi * power, math.radians(soft), linear(rgb(sun))
        sunlight = bpy.data.objects.new("Sun", lamp)
        sunlight.rotation_euler = Vector(sun_direction).to_track_quat("Z", "Y").to_euler()
        scene.collection.objects.link(sunlight)
        self.surround(sky, ground)
        self.grain = bpy.data.images.load(str(GRAIN))
        self.grain.colorspace_settings.name = "Non-Color"
        self.paints = {}

    def surround(self, sky, ground):
        """Cool light from above, warm light from below."""
        world = bpy.data.worlds.new("Light")
        self.scene.world, world.use_nodes = world, True
        nodes, link = world.node_tree.nodes, world.node_tree.links.new
        place, split, ramp = nodes.new("ShaderNodeTexCoord"), nodes.new("ShaderNodeSeparateXYZ"), nodes.new(
            "ShaderNodeMapRange")
        blend = nodes.new("ShaderNodeMixRGB")
        ramp.inputs["From Min"].default_value = -1
        blend.inputs[1].default_value, blend.inputs[2].default_value = (*linear(rgb(ground)), 1), (*linear(rgb(sky)), 1)
        link(place.outputs["Generated"], split.inputs[0])
        link(split.outputs["Z"], ramp.inputs["Value"])
        link(ramp.outputs[0], blend.inputs[0])
        link(blend.outputs[0], nodes["Background"].inputs["Color"])
        nodes["Background"].inputs["Strength"].default_value = .95

    def paint(self, surface):
        """The material for one kind of surface: vertex colour, grain, and how it shines."""
        if surface in self.paints:
            return self.paints[surface]
        material = bpy.data.materials.new(("Felt", "Wood", "Paper", "Enamel", "Glow", "Water", "Wool")[surface])
        material.use_nodes = True
        nodes, link = material.node_tree.nodes, material.node_tree.links.new
        skin, colour = nodes["Principled BSDF"], nodes.new("ShaderNodeVertexColor")
        colour.layer_name = "Paint"
        skin.inputs[SPECULAR].default_value = 0
        skin.inputs["Roughness"].default_value = .9
        image, channel = nodes.new("ShaderNodeTexImage"), nodes.new("ShaderNodeSeparateColor")
        image.image, place, scale = self.grain, nodes.new("ShaderNodeTexCoord"), nodes.new("ShaderNodeMapping")
        if surface in (FELT, 6):
            image.projection, image.projection_blend = "BOX", .3
            link(place.outputs["Object"], scale.inputs[0])
            scale.inputs["Scale"].default_value = (1.9, 1.9, 1.9)
            low, high, pick = (.85, 1.15, 0) if surface == FELT else (1.4, 1.8, 0)  # loose hairs shade one another
        else:
            link(place.outputs["UV"], scale.inputs[0])
            scale.inputs["Scale"].default_value = (.35, 1.3, 1) if surface == WOOD else (.8, .8, 1)
            low, high, pick = (.88, 1.10, 1) if surface == WOOD else (.92, 1.08, 2) if surface in (PAPER,
                                                                                                   WATER) else (1, 1, 0)
        link(scale.outputs[0], image.inputs[0])
        link(image.outputs["Color"], channel.inputs[0])
        tone, dyed = nodes.new("ShaderNodeMapRange"), nodes.new("ShaderNodeVectorMath")
        tone.inputs["To Min"].default_value, tone.inputs["To Max"].default_value = low, high
        dyed.operation = "SCALE"
        link(channel.outputs[pick], tone.inputs["Value"])
        link(colour.outputs["Color"], dyed.inputs[0])
        link(tone.outputs[0], dyed.inputs["Scale"])
        if surface == GLOW:
            light = nodes.new("ShaderNodeEmission")
            light.inputs["Strength"].default_value = 1.35
            link(colour.outputs["Color"], light.inputs["Color"])
            link(light.outputs[0], nodes["Material Output"].inputs["Surface"])
        else:
            link(dyed.outputs[0], skin.inputs["Base Color"])
        if surface == FELT:
            if IS_BLENDER_4:  # its sheen is stronger, and white without a tint
                skin.inputs["Sheen Weight"].default_value = .15
            else:
                skin.inputs["Sheen"].default_value, skin.inputs["Sheen Tint"].default_value = .6, .5
        if surface in (FELT, WOOD, PAPER):
            bump = nodes.new("ShaderNodeBump")
            bump.inputs["Strength"].default_value, bump.inputs["Distance"].default_value = (.5, .25, .15)[surface], .01
            link(channel.outputs[pick], bump.inputs["Height"])
            link(bump.outputs[0], skin.inputs["Normal"])
        if surface in (ENAMEL, WATER):
            skin.inputs[SPECULAR].default_value, skin.inputs["Roughness"].default_value = (
                .5, .22) if surface == ENAMEL else (.3, .35)
        self.paints[surface] = material
        return material

    def add(self, shape, wool=0, length=.018, seed=1):
        """Adds a shape to the scene. `wool` is the number of loose hairs on its felt."""
        middles = np.round(shape.verts[shape.faces].mean(axis=1), 4)
        shape = shape.copy()  # remove the back of two-sided cloth, which would cast shade on the front
        shape.faces = shape.faces[np.sort(np.unique(middles, axis=0, return_index=True)[1])]
        mesh = bpy.data.meshes.new("Shape")
        mesh.from_pydata(shape.verts.tolist(), [], shape.faces.tolist())
        corners = shape.faces.ravel()
        paint = mesh.color_attributes.new("Paint", "BYTE_COLOR", "CORNER")
        paint.data.foreach_set(
            "color",
            np.column_stack([linear(np.clip(shape.colours[corners], 0, 1)),
                             np.ones(len(corners))]).ravel())
        mesh.uv_layers.new(name="Grain").data.foreach_set("uv", shape.grain[corners].ravel())
        surface = np.round(shape.surface).astype(int)  # felt with short wool is felt, too
        kinds = sorted(set(surface.tolist()))
        for kind in kinds:
            mesh.materials.append(self.paint(kind))
        mesh.polygons.foreach_set("material_index", np.searchsorted(kinds, surface[shape.faces[:, 0]]))
        mesh.polygons.foreach_set("use_smooth", np.ones(len(shape.faces), bool))
        if hasattr(mesh, "use_auto_smooth"):  # newer versions always use the normals below
            mesh.use_auto_smooth = True
        mesh.normals_split_custom_set_from_vertices(shape.normals.tolist())
        body = bpy.data.objects.new("Shape", mesh)
        self.scene.collection.objects.link(body)
        if wool:
            self.comb(body, shape, wool, length, seed)
        return body

    def comb(self, body, shape, count, length, seed):
        body.data.materials.append(self.paint(6))
        wool, lengths = (body.vertex_groups.new(name=name) for name in ("Wool", "Length"))
        for value in np.unique(shape.surface[shape.surface < .5]).tolist():
            for group, weight in (wool, 1), (lengths, 1 - 2 * value):  # as in toy.vs
                group.add(np.flatnonzero(shape.surface == value).tolist(), weight, "REPLACE")
        body.modifiers.new("Wool", "PARTICLE_SYSTEM")
        system = body.particle_systems[0]
        system.vertex_group_density, system.vertex_group_length, system.seed = "Wool", "Length", seed
        hair = system.settings
        hair.type, hair.count, hair.hair_length = "HAIR", count, length
        hair.hair_step, hair.display_step, hair.render_step = 4, 3, 3
        hair.use_advanced_hair, hair.length_random = True, .6
        hair.factor_random = length * .12  # the random part of a velocity; hairs grow four times as long as their velocity
        hair.material = len(body.data.materials)
        hair.root_radius, hair.tip_radius, hair.radius_scale = 1, .5, .003

    def take(self, path, size, eye, target, lens=30, samples=96, clear=False, shift=(0, 0), flat=0):
        """Writes a picture. `lens` is the vertical field of view in degrees. With `flat`, the camera is orthographic and shows that many metres."""
        scene, render = self.scene, self.scene.render
        camera = bpy.data.cameras.new("Eye")
        view = bpy.data.objects.new("Eye", camera)
        view.location = eye
        view.rotation_euler = (Vector(eye) - Vector(target)).to_track_quat("Z", "Y").to_euler()
        camera.sensor_fit, camera.angle, camera.clip_end = "VERTICAL", math.radians(lens), 500
        camera.shift_x, camera.shift_y = shift
        if flat:
            camera.type, camera.ortho_scale = "ORTHO", flat
        scene.collection.objects.link(view)
        scene.camera, render.film_transparent = view, clear
        render.resolution_x, render.resolution_y, scene.cycles.samples = *size, samples
        render.image_settings.file_format, render.image_settings.color_mode = "PNG", "RGBA"
        render.filepath = str(path)
        bpy.ops.render.render(write_still=True)
        bpy.data.objects.remove(view)
        develop(path)


def retouch(path, change):
    """Changes the pixels of a picture: rows from the bottom, with red, green, blue and alpha from 0 to 1."""
    photo = bpy.data.images.load(str(path))
    pixels = np.empty(photo.size[0] * photo.size[1] * 4, np.float32)
    photo.pixels.foreach_get(pixels)
    photo.pixels.foreach_set(change(pixels.reshape(photo.size[1], photo.size[0], 4)).ravel())
    photo.save()
    bpy.data.images.remove(photo)


def develop(path, rich=1.08):
    """Increases the saturation a little, like the game's shader."""

    def change(pixels):
        grey = pixels[..., :3] @ np.array([.3, .6, .1], np.float32)
        pixels[..., :3] = np.clip(grey[..., None] + (pixels[..., :3] - grey[..., None]) * rich, 0, 1)
        pixels[..., 3] = np.clip((pixels[..., 3] - .03) / .97, 0, 1)  # remove the faint noise at the edge of shadows
        return pixels

    retouch(path, change)


def fade_edges(path, wide=24):
    """Fades the picture out at its edges, so that a long shadow doesn't end in a line."""

    def change(pixels):
        for axis, size in enumerate(pixels.shape[:2]):
            steps = np.minimum(np.arange(size), np.arange(size)[::-1]) / wide
            cover = np.clip(steps, 0, 1).astype(np.float32)
            pixels[..., 3] *= cover[:, None] if axis == 0 else cover
        return pixels

    retouch(path, change)
